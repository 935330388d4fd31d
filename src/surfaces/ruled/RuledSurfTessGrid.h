// The rulings of a ruled surface at equal steps, from which searches start.
#pragma once

#include "basalt/geometry/Outline.h"
#include "surfaces/TessGrid.h"

// A ruling is kept by its two ends: m_pnts holds all ends at the lowest v, then all at the highest.
class RuledSurfTessGrid : public TessGrid {
 public:
  using TessGrid::TessGrid;
  int getNumUPnts() const override { return m_pnts.size() / 2; }
  int getNumVPnts() const override { return m_numV; }
  double getStepU() const { return (m_box[1][0] - m_box[0][0]) / (getNumUPnts() - 1); }

  // Bins are runs of rulings; neighbours have one in common.
  int getFirstRuling(int bin) const { return bin * getNumUPnts() / m_bins.size(); }
  int getLastRuling(int bin) const { return bin + 1 == m_bins.size() ? getNumUPnts() - 1 : getFirstRuling(bin + 1); }
  bool serves(double tol, double const (*box)[2], bool gridMode) const;
  void fillBins();

  int m_numV = -1;
  Arr<Outline> m_bins;  // none when there are few rulings
};
