.pragma library

// The town's colours, but for those of its layers, which come with their tables, and of the pictures in icons/.
const accent = "#1a73e8" // what one can press, what has the focus, and the route
const strong = "#0b4fb0" // what is pressed, and the ring of the keyboard's focus
const chosen = "#d8e8fd" // behind what is chosen
const pressed = "#e1f0fb" // behind what is pressed
const doubt = "#b06000" // words of caution
