/*
 * Reads a service's reply into feature sets and messages, and takes sets that a solve has made
 * itself. fromJsonUtf8() first tries to stream the text and falls back to a tree, which goes
 * through fromVariantMap(). Sets from either way pass through adopt_(), which owns them and drops
 * the cached union of barriers, and what is left goes to read_members() afterwards.
 */
#include "runtime_qt/dk/model/dk_result.h"

#include "core/common/json_exception.h"
#include "core/common/json_parser.h"
#include "runtime_qt/services/base/service_json.h"
#include "utility_qt/server_text.h"

#include <map>

namespace VorlRuntimeQt {
namespace {

// Both ways of reading go by this list; a key that is not in it reaches read_members() only.
const QStringList feature_set_keys{"routes",           "stops",           "barriers",
                                   "polylineBarriers", "polygonBarriers", "facilities",
                                   "incidents",        "saPolygons",      "saPolylines"};

} // namespace

void DKMessage::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

// Absent members read as type 0 and an empty description, so old values do not survive.
void DKMessage::fromVariantMap(const QVariantMap& json) {
    type_ = json["type"].toInt();
    description_ = NetworkUtility::readableText(json["description"].toString());
}

QString DKMessage::toString() const {
    return "DKMessage [type=" + QString::number(type_) + ", description=" + description_ + ']';
}

// The union is built at the first call and kept until adopt_() takes in another set. Without any
// barrier graphics nothing is cached, and the next call looks again.
FeatureSet* DKResult::barriers() const {
    if (all_barriers_)
        return all_barriers_;
    QList<Graphic*> graphics;
    SpatialReference reference;
    for (const FeatureSet* const set : {pointBarriers(), polylineBarriers(), polygonBarriers()}) {
        if (set) {
            graphics += set->graphics();
            // The last set present decides the reference of the union.
            reference = set->spatialReference();
        }
    }
    if (graphics.isEmpty())
        return nullptr;
    all_barriers_ = new FeatureSet(const_cast<DKResult*>(this));
    all_barriers_->setGraphics(graphics);
    all_barriers_->setSpatialReference(reference);
    return all_barriers_;
}

// A set that is replaced stays a child: somebody may still look at it.
void DKResult::adopt_(const QString& key, std::unique_ptr<FeatureSet> set) {
    for (Graphic* const graphic : set->graphics()) {
        const QString name = graphic->attributeValue("Name").toString();
        if (const QString text = NetworkUtility::readableText(name); text != name)
            graphic->setAttributeValue("Name", text);
    }
    set->setParent(this);
    sets_[key] = set.release();
    // This only forgets the union, which stays a child of the result; the next barriers() builds a
    // new one.
    all_barriers_.clear();
}

void DKResult::set_features(const QString& key, const QList<Graphic*>& graphics) {
    if (graphics.isEmpty())
        return;
    auto set = std::make_unique<FeatureSet>();
    // The list must hold no null entries. The graphics become children of the set and are deleted
    // with it.
    for (Graphic* const graphic : graphics)
        graphic->setParent(set.get());
    set->setGraphics(graphics);
    adopt_(key, std::move(set));
}

// False, with nothing changed, for a reply with any fault: the parser cannot go on behind one.
bool DKResult::stream_reply_(const QByteArray& text) {
    using namespace Vorl_runtimecore::Common;
    // Sets wait here until the whole text has been read, so a fault halfway leaves the result as
    // it was. A QMap could not hold them, as unique_ptr cannot be copied.
    std::map<QString, std::unique_ptr<FeatureSet>> sets;
    QVariantMap members;
    try {
        auto json = JSON_parser::borrowing({text.constData(), std::size_t(text.size())});
        if (json.next_token() != JSON_token::start_object)
            return false;
        while (json.next_token() == JSON_token::field_name) {
            const QString key = QString::fromStdString(std::string(json.current_string_view()));
            // The token has to be fetched first, for every key, as it moves the parser from the
            // name to its value. A known key whose value is no object, such as null, is read as an
            // ordinary member.
            if (json.next_token() != JSON_token::start_object || !feature_set_keys.contains(key))
                members.insert(key, JSON_helper::read_value(json));
            else if (auto set = std::make_unique<FeatureSet>(); set->read(json))
                sets[key] = std::move(set);
        }
    } catch (const JSON_too_large_exception&) {
        // This goes on to the caller instead of returning false, which would start the slower
        // reading of the same text.
        throw;
    } catch (const std::exception&) {
        return false;
    }
    for (auto& [key, set] : sets)
        adopt_(key, std::move(set));
    read_members(members);
    return true;
}

void DKResult::fromJsonUtf8(const QByteArray& json) {
    if (stream_reply_(json))
        return;
    // The way through a tree is slower, but there one bad geometry costs no other feature.
    QVariantMap tree;
    JSON_helper::load_JSON_utf8(tree, json);
    fromVariantMap(tree);
}

void DKResult::fromVariantMap(const QVariantMap& json) {
    for (const QString& key : feature_set_keys) {
        // An empty or absent member leaves the set that is already under its key.
        if (const QVariantMap features = json[key].toMap(); !features.isEmpty()) {
            auto set = std::make_unique<FeatureSet>();
            set->fromVariantMap(features);
            adopt_(key, std::move(set));
        }
    }
    read_members(json);
}

// Each successful reading comes here once, so messages are not doubled by the fallback. An
// override has to call this one or add the messages itself. Elements that are not objects are
// skipped.
void DKResult::read_members(const QVariantMap& json) {
    for (const QVariant& element : json["messages"].toList()) {
        if (const QVariantMap message = element.toMap(); !message.isEmpty())
            messages_.append(Json_codec<DKMessage>::read(message));
    }
}

} // namespace VorlRuntimeQt
