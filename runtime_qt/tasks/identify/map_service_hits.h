#pragma once

#include "runtime_qt/network/jobs/service_request.h"
#include "runtime_qt/symbols/graphics/feature.h"

// What identifying and finding have in common.
namespace VorlRuntimeQt {

// A hit is a feature that a map service has found in one of its layers.
class Map_service_hit : public Object {
public:
    using Object::Object;

    // -1 before anything has been read.
    int layerId() const { return layerId_; }
    QString layerName() const { return layerName_; }
    QString displayFieldName() const { return displayFieldName_; }
    // The feature lives as long as the hit. Null before anything has been read.
    Feature* feature() const { return feature_; }

    // From one element of a reply's "results".
    virtual void fromVariantMap(const QVariantMap& json);

protected:
    QVariant value_;

private:
    int layerId_ = -1;
    QString layerName_;
    QString displayFieldName_;
    Feature* feature_ = nullptr;
};

// This object owns the hits of one reply until they are released, so that none is left behind when
// nobody waits for them any more.
template <class Hit>
class Hit_list : public QObject {
public:
    static Job<std::shared_ptr<Hit_list>> fetch(Service_request request) {
        const QVariantMap reply = co_await request_json(request);
        co_return co_await on_pool(read, reply);
    }

    QList<Hit*> hits() const { return hits_; }

    // The same, and they are the caller's from now on.
    QList<Hit*> release() {
        for (Hit* hit : qAsConst(hits_))
            hit->setParent(nullptr);
        return hits_;
    }

private:
    static std::shared_ptr<Hit_list> read(const QVariantMap& reply) {
        const auto list = std::make_shared<Hit_list>();
        for (const QVariant& element : reply["results"].toList()) {
            list->hits_.append(new Hit(list.get()));
            list->hits_.last()->fromVariantMap(element.toMap());
        }
        return list;
    }

    QList<Hit*> hits_;
};

// Definition expressions by layer id are the text of a JSON object, or "id:expression;...".
struct Layer_definitions {
    // Takes either text, or the object itself.
    static QMap<int, QString> read(const QVariant& json);
    static QString as_object(const QMap<int, QString>& definitions);
    // The object all the same if an expression holds a separator.
    static QString as_list(const QMap<int, QString>& definitions);
};

} // namespace VorlRuntimeQt
