#pragma once

#include "runtime_qt/gdb/tables/core_source.h"
#include "runtime_qt/gdb/tables/edit_listener.h"
#include "runtime_qt/gdb/tables/feature_result.h"
#include "runtime_qt/geometry/envelope.h"
#include "runtime_qt/tasks/query/query.h"

namespace VorlRuntimeQt {

enum class FeatureTableType {
    NoType = 0,
    GeodatabaseFeatureTable = 1,
    GeodatabaseFeatureServiceTable = 2,
};

// A feature table is what layers and applications see of any table of features. What a kind of
// table cannot do gives an empty answer, and no signal. For the thread that owns it.
class FeatureTable : public Object {
    Q_OBJECT

public:
    explicit FeatureTable(QObject* parent = nullptr) : Object(parent) {}

    bool isInitialized() const { return source_ != nullptr; }

    // Null until the table is initialized.
    const Data_source_ptr& dataSource() const { return source_; }
    // What to say of an operation that needs the data, and would else say `usual`.
    virtual QString reasonWithoutData(const QString& usual) const { return usual; }

    // Why the source that was named for it does not have it. Empty if none was, or it has the data.
    const QString& whyMissing() const { return whyMissing_; }
    void setMissing(const QString& reason);

    virtual FeatureTableType featureTableType() const { return FeatureTableType::NoType; }
    virtual QString tableName() const { return {}; }
    virtual QString description() const { return {}; }
    virtual QString copyright() const { return {}; }
    virtual QString serviceDescription() const { return {}; }
    virtual bool hasGeometry() const { return false; }
    virtual bool isEditable() const { return false; }
    virtual QString toString() const;

    // The area of a replica; for any other table, that of its shapes.
    virtual Envelope extent() const;
    SpatialReference spatialReference() const { return reference_; }

    // -1 if they cannot be counted.
    qint64 numberOfFeatures() const;

    virtual Field field(const QString& /*name*/) const { return {}; }
    virtual QList<Field> fields() const { return {}; }

    // A new child of the table, which the caller may delete; null if there is no such row. It has
    // the values of `fields`, or of all fields if that is empty.
    Feature* feature(qint64 id) const { return feature(id, {}); }
    virtual Feature* feature(qint64 /*id*/, const QList<Field>& /*fields*/) const {
        return nullptr;
    }

    // A new child of the table too.
    virtual FeatureTableIterator* features(const QList<qint64>& /*ids*/) const { return nullptr; }

    virtual void queryIds(const Query&) {}
    virtual QList<qint64> queryIdsAndWait(const Query&) { return {}; }
    virtual void queryFeatures(const Query&) {}

    // The new ids, with -1 for a feature that was not added.
    qint64 addFeature(Feature* feature) { return addFeatures({feature}).value(0, -1); }
    virtual QList<qint64> addFeatures(const QList<Feature*>&) { return {}; }

    bool updateFeature(qint64 id, Feature* feature) { return updateFeatures({id}, {feature}); }
    virtual bool updateFeatures(const QList<qint64>& /*ids*/, const QList<Feature*>&) {
        return false;
    }

    bool deleteFeature(qint64 id) { return deleteFeatures({id}); }
    virtual bool deleteFeatures(const QList<qint64>& /*ids*/) { return false; }

signals:
    // The text is empty on success.
    void initializeComplete(const QString& error);

    // The source does not have it. Another one still may.
    void missed(const QString& reason);

    // The table, or another one of its geodatabase, has been edited or synced, here or by another
    // program. It comes a little later, and once for many edits.
    void edited();

    // A query that fails sends `queryError`, its own error, and then an empty completion. The
    // receiver owns the result.
    void queryIdsComplete(const QList<qint64>& ids);
    void queryFeaturesComplete(VorlRuntimeQt::FeatureResult* result);
    void queryIdsError(const QString& error);
    void queryFeaturesError(const QString& error);
    void queryError(const QString& error);

    // Why an edit of features was refused, or failed. It is logged if nobody listens.
    void editRefused(const QString& reason);

protected:
    void refuseEdit(const QString& reason);
    void setDataSource(Data_source_ptr source);

    // Sends `edited`. A receiver may delete the table.
    virtual void tellEdits() { emit edited(); }

private:
    Data_source_ptr source_;
    EditListener editListener_;
    SpatialReference reference_;
    QString whyMissing_;
};

} // namespace VorlRuntimeQt
