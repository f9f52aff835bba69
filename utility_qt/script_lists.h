#pragma once

class QQmlEngine;

namespace ScriptLists {

// Lets scripts step safely through a list of strings or numbers, with `for (const name of names)`,
// `Array.from(names)`, or `[...names]`.
//
// Of a property with such a list the engine gives scripts a view, which reads the property anew at
// each step: a loop that takes entries away would pass over every other one. So the loop goes
// through a copy. Properties that only the program writes are QVariants, whose lists are copies in
// any case.
//
// The engine makes each string when it is read, and then objects to hand it over in. While it makes
// these, its collector doesn't know of the string yet, and may free it: the script gets another
// text, or the program crashes.
void protect(QQmlEngine& engine);

} // namespace ScriptLists
