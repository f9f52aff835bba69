/*
 * Wraps the runtime's geoprocessing parameters for QML, with one class for each kind over a common
 * base. `QmlGPParameter` holds the runtime object and handles what the kinds share: name, type and
 * JSON. `QmlGPKind` makes sure at construction that the object is of its kind, so that `rt()` can
 * cast without a check. Some of the concrete classes then add a typed `value` or `url`. These are
 * read from and written to the runtime object, so the owner of a lent parameter sees a script's
 * edits.
 */
#pragma once

#include "runtime_qml/base/held_object.h"
#include "runtime_qml/base/qml_object.h"
#include "runtime_qml/base/value_conversions.h"
#include "runtime_qt/geoprocessing/gp_record_sets.h"
#include "runtime_qt/geoprocessing/gp_values.h"

// This wrapper stands for a geoprocessing parameter of any kind. Made without one, it has one of no
// kind.
class QmlGPParameter : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString dataType READ dataType CONSTANT)
    QML_PROPERTY(QString, paramName, setParamName, *m_parameter)
    Q_PROPERTY(QVariantMap generateRequestParams READ json CONSTANT)
    Q_PROPERTY(QVariant generateValueParams READ generateValueParams CONSTANT)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Parameter = VorlRuntimeQt::GPParameter;
    using Held = HeldObject<Parameter>;

    explicit QmlGPParameter(QObject* parent = nullptr) : QmlObject(parent) {}
    // `parameter` is not null, and stays its owner's.
    QmlGPParameter(Parameter* parameter, QObject* parent)
        : QmlGPParameter(Held::lent(parameter), parent) {}

    Parameter* rtGPParameter() const { return m_parameter.get(); }
    QObject* rtObject() const override { return rtGPParameter(); }

    // Reading gives the form used in a request, the same map as `generateRequestParams`. `setJson`
    // accepts that form, so the JSON of one wrapper can be written to another.
    QVariantMap json() const override { return m_parameter->generateRequestParams(); }
    void setJson(const QVariantMap& json) override {
        // The properties are announced only if the write succeeds, so a failed one does not make
        // bindings run again.
        if (succeeds([&] { m_parameter->fromVariantMap(json); }, QmlEnums::CategoryProperty))
            emitPropertiesChanged();
    }

    QString dataType() const { return m_parameter->dataType(); }
    QVariant generateValueParams() const { return m_parameter->generateValueParams(); }

protected:
    // Lets a derived class choose what is held: a parameter lent by its owner, or one made for
    // this wrapper.
    QmlGPParameter(const Held& parameter, QObject* parent)
        : QmlObject(parent), m_parameter(parameter) {}

private:
    // Const, because `QmlGPKind` checks the kind just once, in its constructor, and relies on it
    // from then on.
    const Held m_parameter;
};

// This is the base of the wrapper of one kind. Given none, or one of another kind, it makes its
// own.
template <class Kind>
class QmlGPKind : public QmlGPParameter {
public:
    // Passes null on, and the cast below turns null into a parameter of the wrapper's own. This
    // layer has no Q_OBJECT, since moc does not support class templates; the properties are
    // declared in the classes below.
    explicit QmlGPKind(QObject* parent = nullptr) : QmlGPKind(nullptr, parent) {}
    // If a `QmlGPString` is given a `GPLong`, the cast yields null, so the wrapper holds a fresh
    // `GPString` and leaves the `GPLong` alone.
    QmlGPKind(Parameter* parameter, QObject* parent)
        : QmlGPParameter(qobject_cast<Kind*>(parameter) ? Held::lent(parameter)
                                                        : Held(std::make_shared<Kind>()),
                         parent) {}

protected:
    using Value = Kind;

    // The static cast relies on the constructor, which lets in no parameter of another kind.
    Kind* rt() const { return static_cast<Kind*>(rtGPParameter()); }
};

class QmlGPBoolean : public QmlGPKind<VorlRuntimeQt::GPBoolean> {
    Q_OBJECT
    QML_PROPERTY(bool, value, setValue, *rt())

public:
    using QmlGPKind::QmlGPKind;

    QString toText() const override { return rt()->toString(); }
};

class QmlGPDate : public QmlGPKind<VorlRuntimeQt::GPDate> {
    Q_OBJECT
    QML_PROPERTY(QDateTime, value, setValue, *rt())

public:
    using QmlGPKind::QmlGPKind;

    QString toText() const override { return rt()->toString(); }
};

class QmlGPDouble : public QmlGPKind<VorlRuntimeQt::GPDouble> {
    Q_OBJECT
    QML_PROPERTY(double, value, setValue, *rt())

public:
    using QmlGPKind::QmlGPKind;

    QString toText() const override { return rt()->toString(); }
};

class QmlGPString : public QmlGPKind<VorlRuntimeQt::GPString> {
    Q_OBJECT
    QML_PROPERTY(QString, value, setValue, *rt())

public:
    using QmlGPKind::QmlGPKind;

    QString toText() const override { return rt()->toString(); }
};

// `value` is a decimal text, since a script's numbers do not hold 64 bits.
class QmlGPLong : public QmlGPKind<VorlRuntimeQt::GPLong> {
    Q_OBJECT
    Q_PROPERTY(QString value READ value WRITE setValue NOTIFY valueChanged)

public:
    using QmlGPKind::QmlGPKind;

    // This is the runtime's own text, which names the kind along with the value, as in "GPLong
    // [value=5000000001]".
    QString toText() const override { return rt()->toString(); }

    // A script's number is a double, exact for whole numbers only up to 2^53 = 9007199254740992;
    // as a text, 9007199254740993 keeps its last digit.
    QString value() const { return QString::number(rt()->value()); }
    void setValue(const QString& text) {
        // Texts are compared, not numbers. If the value is 7, then "7" does nothing, while "007"
        // counts as a change: it is passed on and the signal is emitted.
        if (text == value())
            return;
        rt()->setValue(Utility::fromQString(text));
        emit valueChanged();
    }

signals:
    void valueChanged();
};

class QmlGPDataFile : public QmlGPKind<VorlRuntimeQt::GPDataFile> {
    Q_OBJECT
    Q_PROPERTY(QUrl url READ url WRITE setUrl NOTIFY urlChanged)

public:
    using QmlGPKind::QmlGPKind;

    QUrl url() const { return rt()->url(); }
    void setUrl(const QUrl& address) {
        // The parameter takes its address as text but `url()` gives a QUrl, so URLs are compared
        // and text is made just for the write. Setting the same URL again emits nothing, which
        // keeps bindings from running for no change.
        if (address == url())
            return;
        rt()->setUrl(address.toString());
        emit urlChanged();
    }

signals:
    void urlChanged();
};

// The values of the other kinds are reached through `json`.
class QmlGPLinearUnit : public QmlGPKind<VorlRuntimeQt::GPLinearUnit> {
    Q_OBJECT

public:
    using QmlGPKind::QmlGPKind;
};

// A kind without properties still needs its class: the template argument decides which runtime
// type the wrapper accepts, and which it makes if given none.
class QmlGPRecordSet : public QmlGPKind<VorlRuntimeQt::GPRecordSet> {
    Q_OBJECT

public:
    using QmlGPKind::QmlGPKind;
};

class QmlGPRasterData : public QmlGPKind<VorlRuntimeQt::GPRasterData> {
    Q_OBJECT

public:
    using QmlGPKind::QmlGPKind;
};

class QmlGPRasterDataLayer : public QmlGPKind<VorlRuntimeQt::GPRasterDataLayer> {
    Q_OBJECT

public:
    using QmlGPKind::QmlGPKind;
};

class QmlGPFeatureRecordSetLayer : public QmlGPKind<VorlRuntimeQt::GPFeatureRecordSetLayer> {
    Q_OBJECT

public:
    using QmlGPKind::QmlGPKind;
};
