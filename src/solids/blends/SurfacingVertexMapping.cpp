// Which vertices of open profiles a blend joins.
#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "solids/blends/MultiSectionSweptBlendCreator.h"
#include "solids/blends/TwistMinimizer.h"
#include "solids/blends/ValidateVertexPairSet.h"
#include "solids/blends/VtxConnections.h"
#include "solids/transports/Transport.h"

static char const A_SOURCE[] = "MultiSectionSweptBlendCreator";

namespace {

// A profile with the transform that carries it along the path to the place of the first, so that
// directions can be compared. It points at the caller's loop and doesn't own it.
struct PlacedProfile {
  CurveLoop* loop;
  Trf toFirst;
};

Err minimizeTwist(PlacedProfile const& from, PlacedProfile const& to, crs::Set<VertexPair>* pairs, double* price) {
  TwistMinimizer const minimizer(from.loop, &from.toFirst, to.loop, &to.toFirst, pairs);
  // An open loop has one vertex more than curves: 3 curves have vertices 0 to 3.
  int const counts[2] = {from.loop->numCurves() + 1, to.loop->numCurves() + 1};
  if (!minimizer.constructedOk() || validateVertexPairSet(*pairs, counts)) return ERR_FAILURE;
  *price = minimizer.getPrice();
  return ERR_SUCCESS;
}

// Reverses the second profile where that twists less.
Err matchOpenProfilesWithLeastTwist(PlacedProfile const& from, PlacedProfile const& to, crs::Set<VertexPair>* pairs,
                                    bool* reversed) {
  if (!from.loop->isOpen() || !to.loop->isOpen()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid parameter");
  crs::Set<VertexPair> reversedPairs;
  double price, reversedPrice;
  if (minimizeTwist(from, to, pairs, &price)) return ERR_FAILURE;
  // The other direction is tried on a copy, so that to.loop stays as it was if this fails or
  // doesn't win. DOUBLE_EPS keeps the given direction when both prices are practically equal.
  Owner<CurveLoop> const reversedLoop = to.loop->copy(/*keepTags=*/true);
  reversedLoop->flip();
  if (minimizeTwist(from, {reversedLoop.get(), to.toFirst}, &reversedPairs, &reversedPrice)) return ERR_FAILURE;
  *reversed = price > reversedPrice + DOUBLE_EPS;
  if (!*reversed) return ERR_SUCCESS;
  // reversedPairs number the vertices of the flipped loop, so the flip and the new pairs must go
  // together.
  to.loop->flip();
  *pairs = std::move(reversedPairs);
  return ERR_SUCCESS;
}

}

Err MultiSectionSweptBlendCreator::createSurfacingVertexMapping(GCurve const* path, Transport const& transport,
                                                                OwnerArr<CurveLoop>& profiles, Arr<double>& params,
                                                                OwnerArr<VtxConnections>* out,
                                                                Arr<int>& reversedProfiles) {
  if (!out) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid parameter");
  int const count = profiles.size();
  if (!path || !path->isBound() || count < 2 || params.size() != count)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid parameter");
  for (int i = 1; i < count; ++i)
    if (!profiles[i]->isOpen()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "All profiles loops should be open");

  Arr<PlacedProfile> placed;
  for (int i = 0; i < count; ++i) {
    PlacedProfile& profile = placed.extend();
    profile.loop = profiles[i];
    // The first profile is already in place and needs no transform.
    if (i == 0) continue;
    if (Err const err = transport.getCurveTransportTrf(path, params[i], params[0], &profile.toFirst, /*dTrf=*/nullptr))
      return err;
  }
  out->clear();
  for (int i = 0; i + 1 < count; ++i) out->append(new VtxConnections);
  reversedProfiles.clear();
  // The order matters: placed[i + 1].loop is the caller's loop, so a reversed profile is already
  // flipped when it becomes the first of the next pair. Profile 0 is never reversed. After a
  // failure, the profiles reversed by then stay so, and are listed in reversedProfiles.
  for (int i = 0; i + 1 < count; ++i) {
    bool isReversed = false;
    if (Err const err =
            matchOpenProfilesWithLeastTwist(placed[i], placed[i + 1], (*out)[i]->getVertexPairSetFW(), &isReversed))
      return err;
    if (isReversed) reversedProfiles.append(i + 1);
  }
  return ERR_SUCCESS;
}
