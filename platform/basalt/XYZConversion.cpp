/*
 * Copies each point's three coordinates, in order, into a row of doubles.
 */
#include "basalt/Utilities.h"

Arr<double[3]> XYZConversion::convertXYZArrToVec3ds_(Arr<XYZ> const& p) {
  Arr<double[3]> rows(p.size());
  for (int i = 0; i < p.size(); ++i) {
    for (int k = 0; k < 3; ++k) rows[i][k] = p[i][k];
  }
  return rows;
}
