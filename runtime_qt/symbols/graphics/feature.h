#pragma once

#include "runtime_qt/core/object.h"
#include "runtime_qt/symbols/symbol.h"

#include <QStringList>
#include <QVariantMap>

#include <optional>

namespace Vorl_runtimecore::Map_renderer {
class Graphic;
}

namespace VorlRuntimeQt {

class Graphic_holder;

// A feature is one geographic record: a geometry with its spatial reference, named attribute values
// and an id. It keeps the first two in a core graphic. For the thread that owns it.
class Feature : public Object {
    Q_OBJECT

public:
    using Core = std::shared_ptr<Core_renderer::Graphic>;

    explicit Feature(QObject* parent = nullptr) : Object(parent) {}
    Feature(const Geometry& geometry, const QVariantMap& attributes, QObject* parent = nullptr);

    // Shares the core graphic.
    Feature(Core core, QObject* parent) : Object(parent), core_(std::move(core)) {}

    // An independent copy with the same id.
    virtual Feature* clone(QObject* parent = nullptr) const { return new Feature(*this, parent); }

    // The object id; -1 until a table, a result or `fromJson` has given one.
    virtual qint64 uniqueId() const { return uniqueId_; }
    void setUniqueId(qint64 id) { uniqueId_ = id; }

    // Null: only a graphic has one.
    virtual Symbol symbol() const { return {}; }

    // Always in the feature's spatial reference. The setter ignores a null geometry, and takes any
    // other one's spatial reference along.
    Geometry geometry() const;
    void setGeometry(const Geometry& geometry);

    // An empty one never replaces a known one. The coordinates stay as they are.
    SpatialReference spatialReference() const { return reference_; }
    void setSpatialReference(const SpatialReference& reference);

    // In the order of their UTF-8 bytes.
    QStringList attributeNames() const;

    // The setter replaces all of them.
    QVariantMap attributes() const;
    void setAttributes(const QVariantMap& attributes);

    // Reading takes the name in any letter case. `findAttribute` gives nothing for none, where
    // `attributeValue` gives the invalid variant, as for null. The other two take it exactly.
    std::optional<QVariant> findAttribute(const QString& name) const;
    QVariant attributeValue(const QString& name) const {
        return findAttribute(name).value_or(QVariant());
    }
    void setAttributeValue(const QString& name, const QVariant& value);
    void removeAttribute(const QString& name);

    // Replaces the attributes, and the geometry if there is a readable one; `spatialReference`
    // counts unless that has its own. The id is taken from the attribute of exactly the name
    // `objectIdFieldName`, if it has a value.
    void fromJson(const QString& json, const SpatialReference& spatialReference = {},
                  const QString& objectIdFieldName = {});
    virtual void fromVariantMap(const QVariantMap& json,
                                const SpatialReference& spatialReference = {},
                                const QString& objectIdFieldName = {});

    // The geometry is projected if both spatial references are known. Dates are milliseconds since
    // the epoch.
    QString toJson(const SpatialReference& spatialReference = {}) const;
    virtual QVariantMap toVariantMap(const SpatialReference& spatialReference = {}) const;

    // Null until a geometry or attributes have been set.
    const Core& core() const {
        if (isUnread())
            readRest();
        return core_;
    }

    // What a graphic's `contentChanged` tells of.
    enum class Content { Geometry, Attributes, Symbol };

protected:
    // Called after one of them has been set, as the last thing: it may delete the feature.
    virtual void told(Content) {}

    // For `clone`. The copy is in no layer.
    Feature(const Feature& other, QObject* parent);

    // Puts another core graphic, in that spatial reference, in the place of the feature's own.
    void exchangeCore(Core core, const SpatialReference& reference) {
        core_ = std::move(core);
        reference_ = reference;
    }

    // Makes the core graphic if there is none. For whatever changes it.
    Core_renderer::Graphic& ownCore();

    // Called before the geometry or the attributes change.
    virtual void aboutToChange() {}

    // A feature that calls the first is asked for its contents when somebody needs them: at most
    // once for a core graphic with the attributes, before that for single ones, and at most once
    // for the geometry. `isUnread` says whether there is something that it may still be asked for.
    void leaveUnread() { attributesUnread_ = shapeUnread_ = true; }
    bool isUnread() const { return attributesUnread_ || shapeUnread_; }
    virtual std::optional<QVariant> readAttribute(const QString&) const { return std::nullopt; }
    virtual Core readAttributes() const { return nullptr; }
    virtual std::shared_ptr<Core_geometry::Geometry> readShape() const { return nullptr; }

    // Only a graphic can have one.
    Graphic_holder* holder_ = nullptr;

private:
    void readRest() const;

    // With the attributes, but perhaps without the geometry.
    const Core& described() const;

    // Null if there is none.
    const std::shared_ptr<Core_geometry::Geometry>& shape() const;

    mutable bool attributesUnread_ = false;
    mutable bool shapeUnread_ = false;
    mutable std::shared_ptr<Core_geometry::Geometry> shape_; // until the core graphic has it
    mutable Core core_;
    qint64 uniqueId_ = -1;
    SpatialReference reference_;
};

} // namespace VorlRuntimeQt
