#include "surfaces/hermite/HermiteSurf.h"

#include "gensrc/PublicCall.h"

HermiteSurf::HermiteSurf() = default;
HermiteSurf::HermiteSurf(HermiteSurf const& other) = default;
HermiteSurf::~HermiteSurf() = default;

Owner<HermiteSurf> HermiteSurf::create(int numU, int numV, Arr<XYZ> const& points) {
  return PublicCall().translate([&] { return create_(numU, numV, points); });
}

Owner<HermiteSurf> HermiteSurf::create(int numU, int numV, Arr<XYZ> const& points, bool periodicU, bool periodicV) {
  return PublicCall().translate([&] { return create_(numU, numV, points, periodicU, periodicV); });
}

Owner<HermiteSurf> HermiteSurf::create(int numU, int numV, Arr<XYZ> const& points, bool periodicU, bool periodicV,
                                       Arr<double> const& uParams, Arr<double> const& vParams,
                                       Arr<XYZ> const& endTangentsU, Arr<XYZ> const& endTangentsV,
                                       Arr<XYZ> const& cornerTwists, Arr<XYZ> const& twists) {
  return create_(numU, numV, points, periodicU, periodicV, uParams, vParams, endTangentsU, endTangentsV, cornerTwists,
                 twists);
}
