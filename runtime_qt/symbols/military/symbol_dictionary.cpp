/*
 * Opens the symbol dictionary of one standard and answers questions about its symbols. The
 * constructor settles the folder, has the core open the file, and reads the filters and keywords
 * once. Each later query works through the shared adapter: findSymbols runs a new search, and
 * symbolImage turns a name into a key and the key into an image. The rule engines must be
 * registered before an adapter is created, so both helpers that run during construction begin with
 * prepare_symbol_dictionaries. If no adapter could be made, the object still exists, but its
 * queries give empty results.
 */
#include "runtime_qt/symbols/military/symbol_dictionary.h"

#include "core/cim_rule_engine_plugin/engines/military_rule_engine.h"
#include "core/common/runtime_environment.h"
#include "core/map_renderer/military/dictionary_adapter.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/core/kartix_runtime.h"
#include "runtime_qt/symbols/core_values.h"
#include "utility_qt/file_utility.h"

#include <QFileInfo>

namespace VorlRuntimeQt {

namespace {

namespace Rule_engines = Vorl_runtimecore::Cim_rule_engine_plugin;
using Vorl_runtimecore::Map_renderer::Dictionary_adapter;

// Empty for an unknown type.
std::string type_string(SymbolDictionaryType type) {
    return std::string(type == SymbolDictionaryType::Mil2525C ? Rule_engines::c_MIL2525C
                       : type == SymbolDictionaryType::App6B  ? Rule_engines::c_APP6B
                                                              : "");
}

// Runs while the delegating constructor still works out its arguments, so it can use no member.
// With an installation in "/opt/k", Mil2525C gives "/opt/k/resources/symbols/mil2525c"; without
// one, the folder comes from the runtime environment.
QString default_dictionary_folder(SymbolDictionaryType type) {
    prepare_symbol_dictionaries();
    const QString installed = KartixRuntime::installDirectory();
    const auto environment = Vorl_runtimecore::Common::Runtime_environment::query_instance();
    const QString folder =
        installed.isEmpty() ? QString::fromStdString(environment->default_symbol_dictionary_path())
                            : installed + "/resources/symbols";
    return folder + '/' + QString::fromStdString(type_string(type));
}

// May return null, which the constructor and the queries check for.
SymbolProperties::Dictionary open_dictionary(SymbolDictionaryType type, const QString& path) {
    prepare_symbol_dictionaries();
    // A path that is no folder, or that may not be read, reaches the adapter as an empty text
    // instead of ending the attempt. path() still returns what the caller gave.
    const bool is_folder = QFileInfo(path).isDir() && !FileUtility::isRefusedToRead(path);
    return Dictionary_adapter::create(type_string(type), is_folder ? path.toStdString() : "");
}

QStringList string_list_of(const std::vector<std::string>& texts) {
    QStringList list;
    for (const std::string& text : texts)
        list.append(QString::fromStdString(text));
    return list;
}

} // namespace

void prepare_symbol_dictionaries() {
    KartixRuntime::initialize();
    // The name given here has to equal the one that open_dictionary passes to create, so both take
    // it from type_string.
    Dictionary_adapter::register_rule_engine(type_string(SymbolDictionaryType::Mil2525C),
                                             Rule_engines::Mil2525c_rule_engine::create);
    Dictionary_adapter::register_rule_engine(type_string(SymbolDictionaryType::App6B),
                                             Rule_engines::App6b_rule_engine::create);
}

SymbolDictionary::SymbolDictionary(const SymbolDictionaryType& type, QObject* parent)
    : SymbolDictionary(type, default_dictionary_folder(type), parent) {}

SymbolDictionary::SymbolDictionary(const SymbolDictionaryType& type, const QString& path,
                                   QObject* parent)
    : Object(parent), type_(type), path_(path), adapter_(open_dictionary(type, path)) {
    // Leaves the keywords and filters empty, in step with isValid() being false.
    if (!adapter_)
        return;
    const auto search = adapter_->create_search();
    for (const std::string& name : search->available_filters())
        filters_[QString::fromStdString(name)] =
            string_list_of(search->valid_values_for_filter(name));
    keywords_ = string_list_of(search->all_available_keywords());
}

QList<SymbolProperties> SymbolDictionary::findSymbols(const QStringList& keywords,
                                                      const Filters& filters) const {
    if (!adapter_)
        return {};
    // A search collects its criteria, so each call makes its own. Nothing lingers from an earlier
    // call, and concurrent callers do not mix their criteria.
    const auto search = adapter_->create_search();
    for (const QString& keyword : keywords)
        search->add_keyword(keyword.toStdString());
    // Each value is added on its own: "CATEGORY" with two values makes two calls with the same
    // key. A filter with an empty list adds nothing and so does not narrow the search.
    for (auto filter = filters.begin(); filter != filters.end(); ++filter)
        for (const QString& value : filter.value())
            search->add_filter(filter.key().toStdString(), value.toStdString());

    QList<SymbolProperties> found;
    for (const std::string& name : search->search(""))
        found.append(findSymbol(QString::fromStdString(name)));
    return found;
}

QImage SymbolDictionary::symbolImage(const QString& name, const int& width,
                                     const int& height) const {
    std::string key;
    // The null test must come first, as the second operand uses the adapter. An unknown name ends
    // here with a null image.
    if (!adapter_ || !adapter_->get_symbol_attribute(
                         name.toStdString(), Dictionary_adapter::Dictionary::Field_key, key))
        return {};
    try {
        const auto image =
            adapter_->get_symbol_image({{Rule_engines::c_attribute_sic, key}}, width, height);
        return image ? to_QImage(*image) : QImage();
    } catch (const std::exception&) {
        // The message has to be taken inside the handler, because the current exception exists
        // only there. The caller sees a null image, just as when the core returns none.
        qWarning("The symbol %s cannot be drawn: %s", qUtf8Printable(name),
                 qUtf8Printable(message_of_current_exception()));
        return {};
    }
}

} // namespace VorlRuntimeQt
