/*
 * Stores a table of values behind one interface in two ways: a vector with a place for every cell,
 * or a hash map that holds the cells that were set. Both address a cell by the same row-major
 * number.
 */
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

namespace Vorl_runtimecore::Dromik {

// A Matrix is a table whose cells have a default value until they are set. Indexes are not checked.
template <class T>
class Matrix {
public:
    virtual ~Matrix() = default;

    virtual const T& get_value(int row, int column) const = 0;
    virtual void set_value(int row, int column, const T& value) = 0;

    const int rows;
    const int columns;
    const T default_value;

protected:
    Matrix(int row_count, int column_count, const T& unset)
        : rows(row_count), columns(column_count), default_value(unset) {}

    // The row is widened before the multiplication, so the product is not computed in `int`. With
    // 4 columns, row 2 and column 3 give 2 * 4 + 3 = 11.
    std::size_t get_cell_(int row, int column) const { return std::size_t(row) * columns + column; }
};

template <class T>
class Dense_matrix final : public Matrix<T> {
public:
    // The number of row `row_count`, column 0 is one past the last cell, hence the cell count: 12
    // for 3 rows of 4.
    Dense_matrix(int row_count, int column_count, const T& unset)
        : Matrix<T>(row_count, column_count, unset), cells_(this->get_cell_(row_count, 0), unset) {}

    const T& get_value(int row, int column) const override {
        return cells_[this->get_cell_(row, column)];
    }
    void set_value(int row, int column, const T& value) override {
        cells_[this->get_cell_(row, column)] = value;
    }

private:
    std::vector<T> cells_;
};

template <class T>
class Sparse_matrix final : public Matrix<T> {
public:
    Sparse_matrix(int row_count, int column_count, const T& unset)
        : Matrix<T>(row_count, column_count, unset) {}

    const T& get_value(int row, int column) const override {
        const auto found = cells_.find(this->get_cell_(row, column));
        // Reading an unset cell adds nothing to the map. The reference is then to `default_value`
        // and does not follow a later `set_value`.
        return found == cells_.end() ? this->default_value : found->second;
    }
    void set_value(int row, int column, const T& value) override {
        cells_[this->get_cell_(row, column)] = value;
    }

private:
    std::unordered_map<std::size_t, T> cells_;
};

} // namespace Vorl_runtimecore::Dromik
