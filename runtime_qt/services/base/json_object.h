#pragma once

#include "runtime_qt/core/object.h"

#include <QVariantMap>

namespace VorlRuntimeQt {

// This is the base of the descriptions that are QObjects and can be read and written as JSON.
//
// A part that such an object reads or clones is its Qt child, and lives as long as it does, even
// when replaced. A part that it is given stays the caller's, and reads as null once deleted.
class Json_object : public Object {
public:
    using Object::Object;

    // Takes the members of the text's root object, as far as they can be read.
    void fromJson(const QString& json);
    // An empty text when there is no member to write.
    QString toJson() const;

    virtual void fromVariantMap(const QVariantMap& json) = 0;
    virtual QVariantMap toVariantMap() const = 0;

protected:
    // Null for null.
    template <class T>
    T* cloneAsChild(const T* part) {
        return part ? part->clone(this) : nullptr;
    }

    template <class T>
    T* readChild(const QVariantMap& json) {
        auto* const part = new T(this);
        part->fromVariantMap(json);
        return part;
    }
};

} // namespace VorlRuntimeQt
