#include "runtime_qml/base/lost_change.h"

#include "runtime_qml/base/qml_object.h"

#include <QFile>
#include <QQmlFile>
#include <QRegularExpression>
#include <private/qv4engine_p.h>
#include <private/qv4stackframe_p.h>

#include <set>
#include <utility>

// Only the source tells whether the copy is in a variable.
void warnOfLostChange(const QmlObject& copy, const QMetaProperty& property) {
    const QJSEngine* const engine = qjsEngine(&copy);
    const auto* const frame = engine ? engine->handle()->currentStackFrame : nullptr;
    if (!frame || !frame->v4Function)
        return;
    static std::set<std::pair<QString, int>> known;
    const std::pair place(frame->source(), frame->lineNumber());
    if (!known.insert(place).second)
        return;
    QFile source(QQmlFile::urlToLocalFileOrQrc(place.first));
    if (!source.open(QFile::ReadOnly))
        return;
    for (int line = 1; line < place.second; ++line)
        source.readLine();
    const QString name = property.name();
    const QRegularExpression write("\\." + name + R"((\.\w+)+\s*([-+*/%]?=(?!=)|\+\+|--))");
    if (write.match(source.readLine()).hasMatch()) {
        qWarning().noquote() << QString(
                                    "%1:%2: This changes only a copy of the %3. Change that in a "
                                    "variable, and assign it to the property.")
                                    .arg(place.first)
                                    .arg(place.second)
                                    .arg(name);
    }
}
