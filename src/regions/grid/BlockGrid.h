// The cells of a rectangular grid.
#pragma once

#include "basalt/Containers.h"

// All lines of the grid, drawn through, cut it into cells; each knows the region that covers it, -1 for none. Rows count
// from the bottom, columns from the left.
struct BlockGrid {
  BlockGrid(int rows, int cols, int value) : m_cells(rows * cols), m_numCols(cols) {
    for (int& cell : m_cells) cell = value;
  }

  int numRows() const { return m_numCols == 0 ? 0 : m_cells.size() / m_numCols; }
  int& cell(int row, int col) { return m_cells[row * m_numCols + col]; }
  int cell(int row, int col) const { return m_cells[row * m_numCols + col]; }

  Arr<int> m_cells;
  int m_numCols;
  Arr<double> m_xCoords;  // ascending; column c lies between c and c + 1
  Arr<double> m_yCoords;
};
