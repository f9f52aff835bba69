#pragma once

// An example:
//
//     const PlainValue plain(QVariantMap{{"seen", QPointF(1, 2)}});
//     if (plain.isRefused())
//         qWarning().noquote() << plain.refusal();
//     const double x = plain.map()["seen"].toMap()["x"].toDouble();

#include <QVariant>

// What a script has given, in the form in which it can be stored and sent: as texts, numbers, truth
// values, dates, UUIDs, null, and maps and lists of these. Whatever takes values from QML reads
// them by this, so that all take the same ones, and none takes an object for an empty value.
//
// Objects of QML types, rows of a ListModel, points, sizes and the like become the maps that
// JSON.stringify makes of them. Colours and URLs become texts, and so do the bytes of an
// ArrayBuffer, if they are one in UTF-8. What is undefined stays invalid, and so does a
// function in a plain object. Those of a QML type's object are left out.
class PlainValue {
public:
    enum class Stays : quint8 {
        Nothing,
        QtTypes // those that Qt itself can write and read, such as bytes and coordinates
    };

    explicit PlainValue(const QVariant& given, Stays stays = Stays::Nothing);

    // Whether some value in it has no such form. The refusal says which, and why.
    bool isRefused() const { return !refusal_.isNull(); }
    const QString& refusal() const { return refusal_; }

    // Invalid for one that is refused.
    const QVariant& value() const { return value_; }
    // Empty for what is no map.
    QVariantMap map() const { return value_.toMap(); }

    // What a Uint8Array or another view shows of its ArrayBuffer. Invalid for any other value.
    static QVariant bytesOfView(const class QJSValue& value);

private:
    QVariant value_;
    QString refusal_;
};
