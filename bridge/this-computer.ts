const OWN_NAMES = ['127.0.0.1', 'localhost', '[::1]']

/** Whether the host of an address is this very computer, by the names that nobody else can have. */
export const isThisComputer = (hostname: string) => OWN_NAMES.includes(hostname)
