// The layout of the tables behind an R-tree is part of SQLite's file format: "_node" has a blob for
// each node, with the depth of the tree (in the root, node 1, only) and the number of cells, as
// 16-bit integers, then the cells: the 64-bit id of a row or a child, and the bounds as 32-bit
// floats. All are big-endian. "_rowid" names each row's leaf, and "_parent" each other node's
// parent.

#include "core/sqlite_rs/handles/packed_rtree.h"

#include "core/sqlite_rs/handles/connection.h"
#include "core/sqlite_rs/handles/names.h"

#include <sqlite3.h>

#include <algorithm>
#include <bit>
#include <cmath>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

using Cell = Insert_run::Index_entry;

constexpr std::size_t node_header_size = 4, cell_size = 24;
constexpr std::int64_t least_packed = 1000, most_packed = 4'000'000; // 96 MB

// A database that defends itself against SQL from outside still gets its own nodes.
class Shadow_table_access {
public:
    explicit Shadow_table_access(sqlite3* connection) : connection_(connection) {
        sqlite3_db_config(connection_, SQLITE_DBCONFIG_DEFENSIVE, -1, &was_defensive_);
        sqlite3_db_config(connection_, SQLITE_DBCONFIG_DEFENSIVE, 0, nullptr);
    }
    Shadow_table_access(const Shadow_table_access&) = delete;
    Shadow_table_access& operator=(const Shadow_table_access&) = delete;
    ~Shadow_table_access() {
        sqlite3_db_config(connection_, SQLITE_DBCONFIG_DEFENSIVE, was_defensive_, nullptr);
    }

private:
    sqlite3* connection_;
    int was_defensive_ = 0;
};

// In slices by x, each sorted by y, with whole nodes in a slice.
void sort_by_place(std::vector<Cell>& cells, std::size_t per_node) {
    const auto x = [](const Cell& cell) { return cell.bounds[0] + cell.bounds[1]; };
    const auto y = [](const Cell& cell) { return cell.bounds[2] + cell.bounds[3]; };
    const double nodes = std::ceil(double(cells.size()) / double(per_node));
    const std::size_t slice = per_node * std::size_t(std::ceil(std::sqrt(nodes)));
    std::ranges::sort(cells, {}, x);
    for (std::size_t i = 0; i < cells.size(); i += slice)
        std::ranges::sort(std::span(cells).subspan(i, std::min(slice, cells.size() - i)), {}, y);
}

void append_big_endian(std::vector<std::byte>& bytes, std::uint64_t value, int size) {
    while (size-- > 0)
        bytes.push_back(std::byte(value >> 8 * size));
}

// Somebody who is reading may hold nodes of the tree.
bool is_anybody_reading(sqlite3* connection) {
    for (sqlite3_stmt* s = nullptr; (s = sqlite3_next_stmt(connection, s));) {
        if (sqlite3_stmt_busy(s) && sqlite3_sql(s)) // an R-tree's own have no text
            return true;
    }
    return false;
}

class Rtree_packer {
public:
    Rtree_packer(Connection& db, const std::string& index)
        : db_(db), tree_("main." + quote_bare_name(index)), nodes_(table_(index, "_node")),
          parents_(table_(index, "_parent")), rows_(table_(index, "_rowid")) {
        if (!db.query("SELECT 1 FROM main.sqlite_master WHERE name = ? COLLATE nocase AND "
                      "type = 'table' AND sql LIKE '%USING rtree(%'",
                      index)
                 .step() ||
            db.prepare("SELECT * FROM " + tree_).column_count() != 5)
            return;
        Statement root = db.prepare("SELECT length(data) FROM " + nodes_ + " WHERE nodeno = 1");
        if (root.step())
            node_size_ = std::size_t(root[0].integer());
    }

    // A tree of two dimensions with the bounds as floats and nothing else.
    bool is_known() const { return node_size_ >= node_header_size + 2 * cell_size; }

    std::int64_t row_count() const {
        Statement count = db_.prepare("SELECT count(*) FROM " + rows_);
        count.step();
        return count[0].integer();
    }

    void read(std::vector<Cell>& cells) const {
        Statement row = db_.prepare("SELECT * FROM " + tree_);
        while (row.step())
            cells.emplace_back(row[0].integer(), row[1].real(), row[2].real(), row[3].real(),
                               row[4].real());
    }

    void write(std::vector<Cell> cells) {
        for (const std::string& table : {nodes_, parents_, rows_})
            db_.prepare("DELETE FROM " + table).run();
        write_ = db_.prepare("INSERT INTO " + nodes_ + " VALUES (?, ?)");
        const std::size_t capacity = (node_size_ - node_header_size) / cell_size;
        const std::size_t per_node = std::max<std::size_t>(capacity * 9 / 10, 2); // room for more
        Links links;
        std::int64_t next_node = 2;
        int depth = 0;
        for (; cells.size() > capacity; ++depth) {
            sort_by_place(cells, per_node);
            std::vector<Cell> parents;
            links.clear();
            for (std::size_t i = 0; i < cells.size(); i += per_node) {
                const auto content =
                    std::span(cells).subspan(i, std::min(per_node, cells.size() - i));
                Cell around = content.front();
                around.id = next_node;
                for (const Cell& cell : content) {
                    links.emplace_back(cell.id, next_node);
                    for (const int low : {0, 2}) {
                        around.bounds[low] = std::min(around.bounds[low], cell.bounds[low]);
                        around.bounds[low + 1] =
                            std::max(around.bounds[low + 1], cell.bounds[low + 1]);
                    }
                }
                write_node_(next_node++, 0, content);
                parents.push_back(around);
            }
            write_links_(depth, links);
            cells = std::move(parents);
        }
        write_node_(1, depth, cells);
        links.clear();
        for (const Cell& cell : cells)
            links.emplace_back(cell.id, 1);
        write_links_(depth, links);
    }

private:
    using Links = std::vector<std::pair<std::int64_t, std::int64_t>>; // from below to above

    static std::string table_(const std::string& index, const char* ending) {
        return "main." + quote_bare_name(index + ending);
    }

    void write_node_(std::int64_t node, int depth, std::span<const Cell> cells) {
        bytes_.clear();
        append_big_endian(bytes_, std::uint64_t(depth), 2);
        append_big_endian(bytes_, cells.size(), 2);
        for (const Cell& cell : cells) {
            append_big_endian(bytes_, std::uint64_t(cell.id), 8);
            for (const float bound : cell.bounds)
                append_big_endian(bytes_, std::bit_cast<std::uint32_t>(bound), 4);
        }
        bytes_.resize(node_size_);
        write_.bind_all(node, Bytes(bytes_)).run();
    }

    // In the order of the ids, so that the table only grows at its end.
    void write_links_(int depth, Links& links) {
        std::ranges::sort(links);
        Statement write =
            db_.prepare("INSERT INTO " + (depth == 0 ? rows_ : parents_) + " VALUES (?, ?)");
        for (const auto& [below, above] : links)
            write.bind_all(below, above).run();
    }

    Connection& db_;
    const std::string tree_, nodes_, parents_, rows_;
    std::size_t node_size_ = 0;
    Statement write_;
    std::vector<std::byte> bytes_;
};

bool pack_into_rtree(Connection& connection, const std::string& index,
                     std::span<const Cell> entries) {
    const auto added = std::int64_t(entries.size());
    if (added < least_packed || is_anybody_reading(connection.handle()))
        return false;
    const Shadow_table_access access(connection.handle());
    Rtree_packer packer(connection, index);
    if (!packer.is_known())
        return false;
    // An insert costs about as much as eight rows of a packed tree.
    const std::int64_t present = packer.row_count();
    if (8 * added < present || present + added > most_packed)
        return false;
    std::vector<Cell> cells;
    cells.reserve(std::size_t(present + added));
    packer.read(cells);
    cells.insert(cells.end(), entries.begin(), entries.end());
    std::ranges::stable_sort(cells, {}, &Cell::id);
    const auto superseded =
        std::unique(cells.rbegin(), cells.rend(),
                    [](const Cell& later, const Cell& earlier) { return later.id == earlier.id; });
    cells.erase(cells.begin(), superseded.base());
    packer.write(std::move(cells));
    return true;
}

} // namespace

void add_to_rtree(Connection& connection, const std::string& index,
                  std::span<const Insert_run::Index_entry> entries) {
    if (entries.empty() || pack_into_rtree(connection, index, entries))
        return;
    Statement insert = connection.prepare("INSERT OR REPLACE INTO main." + quote_bare_name(index) +
                                          " VALUES (?, ?, ?, ?, ?)");
    for (const Cell& entry : entries)
        insert
            .bind_all(entry.id, double(entry.bounds[0]), double(entry.bounds[1]),
                      double(entry.bounds[2]), double(entry.bounds[3]))
            .run();
}

} // namespace Vorl_runtimecore::Sqlite_rs
