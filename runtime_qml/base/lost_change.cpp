/*
 * Finds the script line that is running now and warns if it changes a property's copy in passing.
 * The engine's stack frame gives the file and line, whose text is then read from the source. An
 * assignment through the property counts, and so does a call if the copy's type has a void method
 * of that name.
 */
#include "runtime_qml/base/lost_change.h"

#include "runtime_qml/base/qml_object.h"

#include <QFile>
#include <QQmlFile>
#include <QRegularExpression>
#include <private/qv4engine_p.h>
#include <private/qv4stackframe_p.h>

#include <set>
#include <utility>

namespace {

// Whether it is called only for what it changes.
bool isChange(const QMetaObject& type, const QString& method) {
    // Starts past QObject's own methods, so deleteLater, which is void too, does not count.
    for (int i = QObject::staticMetaObject.methodCount(); i < type.methodCount(); ++i) {
        if (type.method(i).name() == method.toLatin1() &&
            type.method(i).returnType() == QMetaType::Void)
            return true;
    }
    return false;
}

bool isChangeOf(const QString& property, const QMetaObject& type, const QString& line) {
    // At least one member must follow the property: for "symbol", ".symbol.color += x" matches,
    // but ".symbol = x" does not, nor does the comparison ".symbol.color == x".
    static const QString assignment = R"((\.\w+)+\s*([-+*/%]?=(?!=)|\+\+|--))";
    static const QString call = R"(\.(\w+)\s*\()";
    if (QRegularExpression("\\." + property + assignment).match(line).hasMatch())
        return true;
    auto calls = QRegularExpression("\\." + property + call).globalMatch(line);
    while (calls.hasNext()) {
        if (isChange(type, calls.next().captured(1)))
            return true;
    }
    return false;
}

} // namespace

// Only the source tells whether the copy is in a variable.
void warnOfLostChange(const QmlObject& copy, const QMetaProperty& property) {
    const QJSEngine* const engine = qjsEngine(&copy);
    const auto* const frame = engine ? engine->handle()->currentStackFrame : nullptr;
    if (!frame || !frame->v4Function)
        return;
    static std::set<std::pair<QString, int>> known;
    const std::pair place(frame->source(), frame->lineNumber());
    // Noted before the file is read, so a loop costs one read, whatever that finds.
    if (!known.insert(place).second)
        return;
    QFile source(QQmlFile::urlToLocalFileOrQrc(place.first));
    if (!source.open(QFile::ReadOnly))
        return;
    for (int line = 1; line < place.second; ++line)
        source.readLine();
    const QString name = property.name();
    if (isChangeOf(name, *copy.metaObject(), source.readLine())) {
        qWarning().noquote() << QString(
                                    "%1:%2: This changes only a copy of the %3. Change that in a "
                                    "variable, and assign it to the property.")
                                    .arg(place.first)
                                    .arg(place.second)
                                    .arg(name);
    }
}
