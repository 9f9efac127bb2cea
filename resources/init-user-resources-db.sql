-- The library of backgrounds as a fresh installation has it. Later changes come as scripts in "migrations".

CREATE TABLE resources (
  id TEXT PRIMARY KEY,
  package_id TEXT NOT NULL,
  filename TEXT NOT NULL,
  type TEXT NOT NULL,
  local_path TEXT NOT NULL,
  thumbnail_path TEXT,
  mime_type TEXT,
  size INTEGER,
  checksum TEXT,
  width INTEGER,
  height INTEGER,
  duration INTEGER,
  created_at INTEGER NOT NULL,
  updated_at INTEGER NOT NULL,
  metadata_source TEXT,
  name_zh TEXT,
  name_en TEXT,
  keywords_zh TEXT,
  keywords_en TEXT,
  text_colors TEXT,
  overlay_config TEXT,
  content_area TEXT,
  overall_score INTEGER,
  usage_notes TEXT,
  season TEXT,
  purpose TEXT,
  tags TEXT,
  recommended_glass TEXT,
  recommended_text_style TEXT
);

CREATE TABLE favorites (
  resource_id TEXT NOT NULL UNIQUE,
  created_at INTEGER NOT NULL
);

CREATE TABLE ai_config (
  id TEXT PRIMARY KEY,
  provider TEXT,
  api_key TEXT,
  azure_endpoint TEXT,
  azure_deployment TEXT,
  updated_at INTEGER
);
INSERT INTO ai_config (id, provider) VALUES ('main', 'builtin');

CREATE TABLE sync_state (
  id TEXT PRIMARY KEY,
  etag TEXT,
  cursor TEXT,
  last_sync_at INTEGER,
  status TEXT,
  updated_at INTEGER
);

CREATE TABLE db_version (version INTEGER NOT NULL);
INSERT INTO db_version (version) VALUES (1);
