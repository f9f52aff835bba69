#include "runtime_qt/core/qml_enums.h"

#include <QMetaEnum>

// The compiler cannot walk the enumerations, but moc has listed them. Any of them shows how Qt
// would register the others, for all are ints.
void QmlEnums::registerMetaTypes() {
    using Any = QtMetaTypePrivate::QMetaTypeFunctionHelper<ActionType>;
    const QMetaType::TypeFlags flags = QMetaType::typeFlags(qRegisterMetaType<ActionType>());
    for (int i = 0; i < staticMetaObject.enumeratorCount(); ++i) {
        const QMetaEnum enumeration = staticMetaObject.enumerator(i);
        QMetaType::registerNormalizedType(
            QByteArray(enumeration.scope()) + "::" + enumeration.enumName(), Any::Destruct,
            Any::Construct, sizeof(ActionType), flags, &staticMetaObject);
    }
}
