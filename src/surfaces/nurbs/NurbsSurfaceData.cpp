/*
 * Holds the description of a NURBS surface and writes it out as text. The constructor copies its
 * arguments without checking that they fit together, and derives from the weights whether the
 * surface is rational.
 */
#include "surfaces/nurbs/NurbsSurfaceData.h"

#include <algorithm>
#include <cmath>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"

NurbsSurfaceData::NurbsSurfaceData(int degreeU, int degreeV, Arr<double> const& knotsU, Arr<double> const& knotsV,
                                   Arr<XYZ> const& controlPoints, Arr<double> const& weights, bool reverseOrientation)
    : m_degreeU(degreeU),
      m_degreeV(degreeV),
      m_knotsU(knotsU),
      m_knotsV(knotsV),
      m_controlPoints(controlPoints),
      m_weights(weights),
      m_reverseOrientation(reverseOrientation) {
  // Without weights the surface keeps the default of not being rational.
  if (m_weights.empty()) return;
  double const first = m_weights[0];
  // Equal weights cancel out, whatever their value: 2, 2, 2 isn't rational, while 1, 1, 0.5 is.
  m_isRational = !std::all_of(m_weights.begin(), m_weights.end(), [=](double w) { return almostEqual(w, first); });
  // Weights of 0, 0, 0 become 1, 1, 1, because a point is divided by the weighted sum, which would
  // vanish. Other equal weights stay as given.
  if (!m_isRational && std::abs(first) <= DOUBLE_EPS) std::fill(m_weights.begin(), m_weights.end(), 1.0);
}

static void dumpInRows(ADumpContext& context, Arr<double> const& values) {
  constexpr int PER_ROW = 10;
  for (int i = 0; i < values.size(); ++i) {
    context.printf("   %f,", values[i]);
    // The second condition ends a last row that isn't full: 23 values make rows of 10, 10 and 3.
    if ((i + 1) % PER_ROW == 0 || i + 1 == values.size()) context.printf("\n");
  }
}

void NurbsSurfaceData::dump(ADumpContext& context) const {
  context.printf("NurbsSurfaceData:\n");
  context.printf("Degrees in U and V: %d,   %d\n", m_degreeU, m_degreeV);
  context.printf("Knots in U: Size = %d\n", m_knotsU.size());
  dumpInRows(context, m_knotsU);
  context.printf("Knots in V: Size = %d\n", m_knotsV.size());
  dumpInRows(context, m_knotsV);
  context.printf("Control points: Size = %d\n", m_controlPoints.size());
  for (XYZ const& pnt : m_controlPoints) context.printf("   %f,   %f,   %f\n", pnt.x, pnt.y, pnt.z);
  context.printf("Is rational: %s\n", m_isRational ? "True" : "False");
  if (m_weights.empty()) {
    context.printf("Weights: Empty\n");
  } else {
    context.printf("Weights: Size = %d\n", m_weights.size());
    dumpInRows(context, m_weights);
  }
  context.printf("Reverse Orientation: %s\n", m_reverseOrientation ? "True" : "False");
}
