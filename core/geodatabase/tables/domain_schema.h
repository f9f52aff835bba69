#pragma once

#include "core/geodatabase/definitions/create_option.h"
#include "core/geodatabase/definitions/domain.h"

#include <memory>

namespace Vorl_runtimecore::Geodatabase {

class Database;

namespace Details {

// Domain_schema holds the operations on a geodatabase's domains of either kind. While somebody
// holds a domain that they handed out, they hand out the same object, and keep it up to date.
struct Domain_schema {
    using Database_ptr = std::shared_ptr<Database>;

    // Throws Item_not_found_exception.
    static std::shared_ptr<Domain> describe(const Database_ptr& database, const std::string& name);

    // Null if there is none.
    static std::shared_ptr<Domain> find(const Database_ptr& database, const std::string& name);

    // Replacing a domain takes it off the fields that use it.
    static std::shared_ptr<Domain> create(const Database_ptr& database, const Domain& domain,
                                          Create_option option);

    // The fields that use the domain follow its new name, or lose it.
    static void update(const Database_ptr& database, const Domain& domain);
    static void delete_item(const Database_ptr& database, const std::string& name);
};

// A Typed_domain_schema holds those operations for one kind of domain.
template <class Kind>
struct Typed_domain_schema {
    using Database_ptr = std::shared_ptr<Database>;

    static std::vector<std::string> list(const Database_ptr& database);
    static bool exists(const Database_ptr& database, const std::string& name);
    static std::shared_ptr<Kind> describe(const Database_ptr& database, const std::string& name);
    static std::shared_ptr<Kind> create(const Database_ptr& database, const Kind& domain,
                                        Create_option option);
};

using Coded_value_domain_schema = Typed_domain_schema<Coded_value_domain>;
using Range_domain_schema = Typed_domain_schema<Range_domain>;

} // namespace Details

} // namespace Vorl_runtimecore::Geodatabase
