#pragma once

#include "runtime_qml/base/script_references.h"

// A part that `owner` makes anew at each read, and keeps, at most the latest thousand. An app may
// put it into the objects of a plain array, such as `steps.map(step => ({ line: step.geometry }))`,
// and a view over such an array would go on using the part after its end. Each reader has a part of
// its own, which it may change.
template <class Part>
Part* keptPart(const QObject* owner, Part* part) {
    if (part)
        ScriptReferences::of(const_cast<QObject*>(owner), "keptParts")
            .keepLatest({QVariant::fromValue<QObject*>(part)}, qjsEngine(owner));
    return part;
}
