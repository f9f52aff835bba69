// Definition databases that are shared libraries.

#include "core/pe_rs/factory/database.h"
#include "core/pe_rs/factory/loadlib.h"
#include "core/pe_rs/factory/table.h"
#include "core/pe_rs/support/paths.h"

#include <mutex>

namespace {

constexpr int cacheable_types[] = {
    PE_TYPE_GEOGCS,      PE_TYPE_PROJCS,   PE_TYPE_VERTCS,   PE_TYPE_GEOXYZCS, PE_TYPE_HVCOORDSYS,
    PE_TYPE_DATUM,       PE_TYPE_VDATUM,   PE_TYPE_GEOGTRAN, PE_TYPE_VERTTRAN, PE_TYPE_ANGUNIT,
    PE_TYPE_LINUNIT,     PE_TYPE_PRIMEM,   PE_TYPE_SPHEROID, PE_TYPE_DISPNAME, PE_TYPE_METADATA,
    PE_TYPE_DESCRIPTION, PE_TYPE_AREAINFO,
};

class External_database {
public:
    explicit External_database(pe_database_t& database) : database_(database), inner_(database) {}
    External_database(const External_database&) = delete;
    ~External_database() { unload(); }

    // Throws std::bad_alloc.
    bool open(pe_err_t* err) {
        if (!load(err) || inner_.vector->open(&inner_, err) != 0)
            return false;
        opened_ = true;
        database_.object_types = inner_.object_types;
        int& mode = database_.mode = inner_.mode;
        if (mode & PE_DB_MODE_WRITE)
            mode = (mode & ~(PE_DB_MODE_LOADDATA | PE_DB_MODE_LOADLAZY)) | PE_DB_MODE_LOCK;
        if (mode & (PE_DB_MODE_LOADDATA | PE_DB_MODE_LOADLAZY)) {
            mode |= PE_DB_MODE_IN_MEMORY;
            make_caches();
        }
        if (mode & PE_DB_MODE_LOADDATA) {
            for (Cache& cache : caches_)
                fill(cache);
            unload();
            mode &= ~PE_DB_MODE_LOCK;
        }
        database_.kind_flags = mode;
        return true;
    }

    template <auto operation, class... Arguments>
    int change(pe_err_t* err, Arguments... arguments) {
        pe_err_clear(err);
        if (!(database_.mode & PE_DB_MODE_WRITE)) {
            pe_err_set(err, PE_ERR_ERROR, PE_ERR_TYPE_DATABASE, 502, database_.location);
            return -1;
        }
        const auto lock = guard();
        const int result = (inner_.vector->*operation)(&inner_, arguments..., err);
        if (result == 0 && database_.object_types != inner_.object_types)
            database_.object_types = inner_.object_types;
        return result;
    }

    int count(int type, int kind) {
        const auto lock = guard();
        if (const Cache* cache = cache_of(type, kind))
            return cache->count;
        return library_serves(type) ? inner_.vector->count(&inner_, type, kind) : 0;
    }

    int index(int type, int kind, int position, pe_db_record_t* record) try {
        const auto lock = guard();
        Cache* cache = cache_of(type, kind);
        if (cache && !cache->complete)
            fill(*cache);
        if (cache)
            return cache->table.index(position, *record);
        return library_serves(type) ? inner_.vector->index(&inner_, type, kind, position, record)
                                    : -1;
    } catch (const std::bad_alloc&) {
        return -1;
    }

    int search(int type, int kind, const void* key, int key_kind, pe_db_record_t* record) {
        const auto lock = guard();
        Cache* cache = cache_of(type, kind);
        if (cache && cache->table.search(key, key_kind, *record) == 0)
            return 0;
        if (!library_serves(type) || (cache && cache->table.size() == cache->count))
            return -1;
        const int result = inner_.vector->search(&inner_, type, kind, key, key_kind, record);
        try {
            if (result == 0 && cache)
                cache->table.update(cache->table.entry_of(*record));
        } catch (const std::bad_alloc&) { // the answer stands; the library will be asked again
        }
        return result;
    }

private:
    struct Cache {
        int type;
        int kind;
        int count; // as the library reported it
        Pe_db_table table{type, kind};
        bool complete = false;
    };

    bool load(pe_err_t* err) {
        const char* name = database_.name;
        library_ = pe_loadlib_open(name);
        if (!library_ && pe_path_basename(name) == name)
            library_ = pe_loadlib_open((Pe_string("pe_db_") + name).c_str());

        constexpr const char* symbol = "pe_database_vector";
        const auto entry = reinterpret_cast<const pe_database_vector_t* (*)()>(
            pe_loadlib_address(library_, symbol));
        inner_.vector = entry ? entry() : nullptr;
        if (!library_)
            pe_err_arg(err, PE_ERR_ERROR, PE_ERR_TYPE_DATABASE, 510, database_.location, 's', name);
        else if (!entry)
            pe_err_arg(err, PE_ERR_ERROR, PE_ERR_TYPE_DATABASE, 508, database_.location, 's',
                       symbol);
        else if (!inner_.vector)
            pe_err_set(err, PE_ERR_ERROR, PE_ERR_TYPE_DATABASE, 511, database_.location);
        return inner_.vector != nullptr;
    }

    void unload() {
        if (std::exchange(opened_, false))
            inner_.vector->close(&inner_);
        pe_loadlib_close(std::exchange(library_, nullptr), !(database_.mode & PE_DB_MODE_NOUNLOAD));
    }

    bool library_serves(int type) const { return opened_ && (type & database_.object_types); }

    std::unique_lock<std::recursive_mutex> guard() {
        const bool needed =
            opened_ && (database_.kind_flags & (PE_DB_MODE_LOCK | PE_DB_MODE_LOADLAZY));
        return needed ? std::unique_lock(mutex_) : std::unique_lock<std::recursive_mutex>();
    }

    void make_caches() {
        for (int type : cacheable_types) {
            for (int kind = 1; kind <= PE_DB_REC_ALL && library_serves(type); kind <<= 1)
                caches_.push_back({type, kind, inner_.vector->count(&inner_, type, kind)});
        }
    }

    Cache* cache_of(int type, int kind) {
        for (Cache& cache : caches_) {
            if (cache.type == type && cache.kind == kind)
                return &cache;
        }
        return nullptr;
    }

    void fill(Cache& cache) {
        Pe_db_table table(cache.type, cache.kind);
        for (int position = 0; position < cache.count; ++position) {
            pe_db_record_t record;
            pe_db_record_clear(&record);
            if (inner_.vector->index(&inner_, cache.type, cache.kind, position, &record) == 0)
                table.entries().push_back(table.entry_of(record));
        }
        table.sort();
        cache.table = std::move(table);
        cache.complete = true;
    }

    pe_database_t& database_;
    pe_database_t inner_; // the descriptor that the library sees
    pe_loadlib_t* library_ = nullptr;
    bool opened_ = false;
    std::recursive_mutex mutex_;
    Pe_vector<Cache> caches_;
};

External_database& external_of(pe_database_t* database) {
    return *static_cast<External_database*>(database->kind_data);
}

int pe_db_extern_open(pe_database_t* database, pe_err_t* err) try {
    pe_err_clear(err);
    if (!*database->name) {
        pe_err_set(err, PE_ERR_ERROR, PE_ERR_TYPE_DATABASE, 503, database->location);
        return -1;
    }
    Pe_unique_ptr<External_database> external(pe_new<External_database>(*database));
    if (!external)
        throw std::bad_alloc();
    if (!external->open(err))
        return -1;
    database->kind_data = external.release();
    return 0;
} catch (const std::bad_alloc&) {
    pe_err_set(err, PE_ERR_ERROR, PE_ERR_TYPE_MEMORY, PE_ERR_NO_MEMORY, database->location);
    return -1;
}

void pe_db_extern_close(pe_database_t* database) {
    pe_delete(static_cast<External_database*>(std::exchange(database->kind_data, nullptr)));
}

template <auto operation>
int change_external_table(pe_database_t* database, int type, int kind, pe_err_t* err) {
    return external_of(database).change<operation>(err, type, kind);
}

template <auto operation, class Entry>
int change_external_entry(pe_database_t* database, int type, int kind, const Entry* entry,
                          pe_err_t* err) {
    return external_of(database).change<operation>(err, type, kind, entry);
}

constexpr pe_database_vector_t pe_db_extern_vector_tbl = {
    .open = pe_db_extern_open,
    .close = pe_db_extern_close,
    .mask = [](pe_database_t* database) { return database->object_types; },
    .create = change_external_table<&pe_database_vector_t::create>,
    .remove = change_external_table<&pe_database_vector_t::remove>,
    .flush = change_external_table<&pe_database_vector_t::flush>,
    .addrec = change_external_entry<&pe_database_vector_t::addrec>,
    .updrec = change_external_entry<&pe_database_vector_t::updrec>,
    .delrec = change_external_entry<&pe_database_vector_t::delrec>,
    .count = [](pe_database_t* database,
                auto... arguments) { return external_of(database).count(arguments...); },
    .index = [](pe_database_t* database,
                auto... arguments) { return external_of(database).index(arguments...); },
    .search = [](pe_database_t* database,
                 auto... arguments) { return external_of(database).search(arguments...); },
};

} // namespace

const pe_database_vector_t* pe_db_extern_vector() {
    return &pe_db_extern_vector_tbl;
}
