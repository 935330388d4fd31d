#include "surfaces/nurbs/NurbsSurfaceData.h"

#include "basalt/diagnostics/Validation.h"
#include "gensrc/PublicCall.h"

Owner<NurbsSurfaceData> NurbsSurfaceData::create(int degreeU, int degreeV, Arr<double> const& knotsU,
                                                 Arr<double> const& knotsV, Arr<XYZ> const& controlPoints,
                                                 Arr<double> const& weights, bool reverseOrientation) {
  NURBSValidation::validate_isValidNurbsSurfaceData_(PublicCall().getId(), degreeU, "degreeU", degreeV, "degreeV",
                                                     knotsU, "knotsU", knotsV, "knotsV", controlPoints, "controlPoints",
                                                     &weights, "weights");
  return Owner<NurbsSurfaceData>(
      new NurbsSurfaceData(degreeU, degreeV, knotsU, knotsV, controlPoints, weights, reverseOrientation));
}

bool NurbsSurfaceData::isValid() const {
  return NURBSValidation::validateNurbsSurfaceData_(m_degreeU, m_degreeV, m_knotsU, m_knotsV, m_controlPoints,
                                                    m_weights);
}
