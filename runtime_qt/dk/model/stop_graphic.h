#pragma once

#include "runtime_qt/symbols/graphics/graphic.h"

namespace VorlRuntimeQt {

// A stop graphic is a graphic that stands for one stop of a route. Its properties are attributes of
// the graphic; an empty text, or a number of 0 or less, removes the attribute.
class StopGraphic : public Graphic {
    Q_OBJECT

public:
    explicit StopGraphic(const Geometry& geometry = {}, QObject* parent = nullptr)
        : Graphic(geometry, Symbol(), parent) {}
    StopGraphic(const Geometry& geometry, const QVariantMap& attributes, QObject* parent = nullptr)
        : Graphic(geometry, Symbol(), attributes, parent) {}

    StopGraphic* clone(QObject* parent = nullptr) const override {
        return new StopGraphic(*this, parent);
    }

    QString name() const { return attributeValue("Name").toString(); }
    void setName(const QString& name) { set_("Name", name, !name.isEmpty()); }
    QString routeName() const { return attributeValue("RouteName").toString(); }
    void setRouteName(const QString& name) { set_("RouteName", name, !name.isEmpty()); }
    int sequence() const { return attributeValue("Sequence").toInt(); }
    void setSequence(int sequence) { set_("Sequence", sequence, sequence > 0); }

    // Moments, in milliseconds since 1970; 0 for none.
    qint64 timeWindowStart() const { return attributeValue("TimeWindowStart").toLongLong(); }
    void setTimeWindowStart(qint64 time) { set_("TimeWindowStart", time, time > 0); }
    qint64 timeWindowEnd() const { return attributeValue("TimeWindowEnd").toLongLong(); }
    void setTimeWindowEnd(qint64 time) { set_("TimeWindowEnd", time, time > 0); }

private:
    StopGraphic(const StopGraphic& other, QObject* parent) : Graphic(other, parent) {}

    void set_(const QString& key, const QVariant& value, bool is_set) {
        if (is_set)
            setAttributeValue(key, value);
        else
            removeAttribute(key);
    }
};

} // namespace VorlRuntimeQt
