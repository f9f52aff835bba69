#pragma once

// An example:
//
//     struct Road {
//         QString name;
//         int lanes = 1;
//     };
//     const Record<Road> rows{
//         Record<Road>::Row("name", &Road::name),
//         Record<Road>::Row("lanes", &Road::lanes).missing_is(1).omits(1),
//     };
//     Road road;
//     rows.read(road, {{"name", "Ring"}}); // and rows.write(road) gives the same back

#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/core/literals.h"

#include <QStringList>

#include <algorithm>
#include <functional>

namespace VorlRuntimeQt {

// A codec says how a type is read from JSON and written to it. Reading is lenient: what does not
// convert gives 0, false or empty. This one serves numbers, texts, variants, classes with
// `fromVariantMap` and `toVariantMap`, and lists of all those.
template <class T>
struct Json_codec {
    static T read(const QVariant& json) {
        if constexpr (requires(T value) { value.fromVariantMap(QVariantMap()); }) {
            if constexpr (requires { T(T::fromVariantMap(QVariantMap())); }) {
                return T::fromVariantMap(json.toMap());
            } else {
                T value;
                value.fromVariantMap(json.toMap());
                return value;
            }
        } else {
            static_assert(std::is_arithmetic_v<T> || std::is_same_v<T, QString> ||
                              std::is_same_v<T, QStringList> || std::is_same_v<T, QVariant> ||
                              std::is_same_v<T, QVariantMap>,
                          "Give this member its Literals or a codec.");
            return json.value<T>();
        }
    }

    // Invalid, and so left out, for a class that can only be read.
    static QVariant write(const T& value) {
        if constexpr (requires { value.toVariantMap(); })
            return value.toVariantMap();
        else if constexpr (std::is_same_v<T, QString>)
            return value.isNull() ? QString("") : value; // or it would be written as null
        else if constexpr (std::is_same_v<T, QStringList>)
            return QVariant(value).toList();
        else if constexpr (std::is_constructible_v<QVariant, T>)
            return QVariant(value);
        else
            return {};
    }
};

template <class T>
struct Json_codec<QList<T>> {
    static QList<T> read(const QVariant& json) {
        QList<T> values;
        for (const QVariant& element : json.toList())
            values.append(Json_codec<T>::read(element));
        return values;
    }

    static QVariant write(const QList<T>& values) {
        QVariantList json;
        for (const T& value : values)
            json.append(Json_codec<T>::write(value));
        return json;
    }
};

// A record is the one table of a class's JSON members. Reading, writing and equality follow from
// it.
template <class Owner>
class Record {
public:
    // A row ties a key to a member. Unless it says otherwise, it is always written, and a key that
    // is missing or null resets the member to 0, false or empty.
    class Row {
    public:
        // A `codec` has `read` and `write` like Json_codec.
        template <class T, class Codec = Json_codec<T>>
        Row(const char* key, T Owner::*member, Codec codec = {})
            : key_(QString::fromLatin1(key)),
              read_([=](Owner& owner, const QVariant& json) { owner.*member = codec.read(json); }),
              write_([=](const Owner& owner) { return QVariant(codec.write(owner.*member)); }),
              equal_([=](const Owner& a, const Owner& b) {
                  if constexpr (std::is_floating_point_v<T>)
                      return a.*member == b.*member || (qIsNaN(a.*member) && qIsNaN(b.*member));
                  else if constexpr (is_comparable<T>)
                      return bool(a.*member == b.*member);
                  else
                      return QVariant(codec.write(a.*member)) == QVariant(codec.write(b.*member));
              }) {}

        template <class Enum>
        Row(const char* key, Enum Owner::*member, const Literals<Enum>& literals)
            : Row(key, member, Literal_codec<Enum>{literals}) {}

        // The member stays as it is when the key is missing or null.
        Row keeps() && { return std::move(*this).keeps_if_(is_null); }
        // The same, and also for an empty text, array or object.
        Row keeps_if_empty() && { return std::move(*this).keeps_if_(is_empty); }
        // A key that is missing or null reads as this JSON value.
        Row missing_is(const QVariant& json) && {
            missing_ = json;
            return std::move(*this);
        }

        // The member is left out when it would be this JSON value.
        Row omits(const QVariant& json) && {
            return std::move(*this).omits_if([json](const QVariant& v) { return v == json; });
        }
        Row omits_empty() && { return std::move(*this).omits_if(is_empty); }
        Row never_written() && {
            return std::move(*this).omits_if([](const QVariant&) { return true; });
        }
        Row omits_if(std::function<bool(const QVariant& json)> test) && {
            omits_ = std::move(test);
            return std::move(*this);
        }

    private:
        friend Record;

        template <class Enum>
        struct Literal_codec {
            Literals<Enum> literals;
            Enum read(const QVariant& json) const { return literals.value(json.toString()); }
            QVariant write(Enum value) const { return literals.text(value); }
        };

        // A list claims to be comparable whatever its elements are.
        template <class T>
        static constexpr bool is_comparable = [] {
            if constexpr (requires { typename T::value_type; })
                return std::equality_comparable<T> &&
                       std::equality_comparable<typename T::value_type>;
            else
                return std::equality_comparable<T>;
        }();

        static bool is_null(const QVariant& json) {
            return !json.isValid() || json.userType() == QMetaType::Nullptr;
        }
        static bool is_empty(const QVariant& json) {
            return json.toString().isEmpty() && json.toList().isEmpty() && json.toMap().isEmpty();
        }

        Row keeps_if_(bool (*test)(const QVariant&)) && {
            keeps_ = test;
            return std::move(*this);
        }

        QString key_;
        std::function<void(Owner&, const QVariant&)> read_;
        std::function<QVariant(const Owner&)> write_;
        std::function<bool(const Owner&, const Owner&)> equal_;
        bool (*keeps_)(const QVariant&) = nullptr;
        QVariant missing_;
        std::function<bool(const QVariant&)> omits_;
    };

    Record(std::initializer_list<Row> rows) : rows_(rows) {}

    // Row by row. A list is replaced, never added to.
    void read(Owner& owner, const QVariantMap& json) const {
        for (const Row& row : rows_) {
            const QVariant value = json.value(row.key_);
            if (!row.keeps_ || !row.keeps_(value))
                row.read_(owner, Row::is_null(value) ? row.missing_ : value);
        }
    }

    QVariantMap write(const Owner& owner) const {
        QVariantMap json;
        for (const Row& row : rows_) {
            const QVariant value = row.write_(owner);
            if (value.isValid() && !(row.omits_ && row.omits_(value)))
                json.insert(row.key_, value);
        }
        return json;
    }

    bool has(const QString& key) const {
        return std::ranges::any_of(rows_, [&](const Row& row) { return row.key_ == key; });
    }

    // NaN equals NaN.
    bool equal(const Owner& a, const Owner& b) const {
        return std::ranges::all_of(rows_, [&](const Row& row) { return row.equal_(a, b); });
    }

private:
    std::vector<Row> rows_;
};

// This base gives a value class its JSON forms and its equality. The class has a public
// `static const Record<Value>& record()`, and its members' initial values are its empty state.
template <class Value>
class Json_record {
public:
    void fromVariantMap(const QVariantMap& json) { Value::record().read(self_(), json); }
    QVariantMap toVariantMap() const { return Value::record().write(self_()); }

    // Takes the members of the text's root object, as far as they can be read.
    void fromJson(const QString& json) {
        QVariantMap map;
        JSON_helper::load_JSON(map, json);
        self_().fromVariantMap(map);
    }
    QString toJson() const { return JSON_helper::variant_map_to_JSON(self_().toVariantMap()); }

    bool isEmpty() const { return self_() == Value(); }
    void clear() { self_() = Value(); }

    friend bool operator==(const Value& a, const Value& b) { return Value::record().equal(a, b); }

private:
    Value& self_() { return static_cast<Value&>(*this); }
    const Value& self_() const { return static_cast<const Value&>(*this); }
};

} // namespace VorlRuntimeQt
