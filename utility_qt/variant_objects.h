#pragma once

class QQmlEngine;

namespace VariantObjects {

// Keeps the objects that Qt Quick has put into C++ variants from the script's collector. These are
// the points within the rows of `ListView { model: places() }`, the one that a Behavior is about to
// set, and the one that a property gets back when a State ends.
//
// A variant keeps no object alive. Once the collector has deleted one, the program crashes when the
// view makes its delegate, or the property gets its value.
void protect(QQmlEngine& engine);

} // namespace VariantObjects
