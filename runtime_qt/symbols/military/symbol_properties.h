#pragma once

#include <QHash>
#include <QStringList>

#include <memory>
#include <optional>

namespace Vorl_runtimecore::Map_renderer {
class Dictionary_adapter;
}

namespace VorlRuntimeQt {

// These are the properties of one symbol of a dictionary. All but the name are read when the first
// of them is asked for, and are empty for a name that the dictionary lacks.
class SymbolProperties {
public:
    using Dictionary = std::shared_ptr<Vorl_runtimecore::Map_renderer::Dictionary_adapter>;

    SymbolProperties() = default;

    // The dictionary may be null.
    SymbolProperties(QString name, Dictionary dictionary)
        : name_(std::move(name)), dictionary_(std::move(dictionary)) {}

    // No longer once a detail has been asked for.
    bool isEmpty() const { return name_.isEmpty() && !dictionary_ && !details_; }
    void clear() { *this = {}; }

    QString name() const { return name_; }
    QStringList keywords() const { return details().keywords; }

    // Under "Category", "SymbolID" and "GeometryType".
    QHash<QString, QString> values() const { return details().values; }

    // "Point", "Line" or "Polygon", or else the name of the symbol's class.
    QString geometryType() const { return details().values.value("GeometryType"); }

    // Empty: a dictionary has no such text.
    QString geometryDescription() const { return details().values.value("GeometryDescription"); }

private:
    struct Details {
        QStringList keywords;
        QHash<QString, QString> values;
    };

    const Details& details() const;

    QString name_;
    Dictionary dictionary_;
    mutable std::optional<Details> details_;
};

} // namespace VorlRuntimeQt
