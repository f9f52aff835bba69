#pragma once

class QQmlEngine;

namespace ScriptLists {

// Lets scripts step safely through a list of strings, with `for (const name of names)`,
// `Array.from(names)`, or `[...names]`. The engine makes each string when it is read, and then
// objects to hand it over in. While it makes these, its collector doesn't know of the string yet,
// and may free it: the script gets another text, or the program crashes.
void protect(QQmlEngine& engine);

} // namespace ScriptLists
