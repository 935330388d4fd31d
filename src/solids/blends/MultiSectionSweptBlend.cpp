/*
 * Blends profiles along a path: the caller's loops become sections in the frame of the first one,
 * the sections are turned to agree with the path's tangent, vertex pairs between neighbouring
 * sections are settled, and the faces are made from them. Turning a section renumbers its
 * vertices, so pairs exist in two numberings, and the flags from orientSections tell where to
 * convert between them. createDefaultVertexMapping goes through the same first steps but stops at
 * the pairs and gives them back in the caller's numbers, ready to be passed in to a later blend.
 */
#include "solids/blends/MultiSectionSweptBlend.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurvePredicates.h"
#include "pictor/curves/GCurve.h"
#include "solids/blends/BlendDebugModes.h"
#include "solids/blends/BlendSection.h"
#include "solids/blends/ProfileLoopOpenInfo.h"
#include "solids/blends/ValidateVertexPairSet.h"
#include "solids/blends/VertexMapping.h"
#include "solids/blends/VtxConnections.h"
#include "solids/sweeps/CreateSweptSolidOptions.h"
#include "solids/transports/Transport.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateBlend";

namespace {

// Section 0 is the one into whose frame the others are carried back.
Err makeSections(GCurve const* path, Transport const& transport, Arr<CurveLoop const*> const& loops,
                 Arr<double> const& params, OwnerArr<BlendSection>* sections) {
  sections->append(new BlendSection(loops[0], /*trf=*/nullptr));
  for (int i = 1; i < loops.size(); ++i) {
    Trf toFirst;
    // Leads from parameter i back to parameter 0, the direction that brings a later profile into
    // the frame of the first.
    if (transport.getCurveTransportTrf(path, params[i], params[0], &toFirst, /*dTrf=*/nullptr)) return ERR_FAILURE;
    sections->append(new BlendSection(loops[i], &toFirst));
  }
  return ERR_SUCCESS;
}

// Beyond the centre of curvature the side faces would run through each other.
Err checkReachOfProfile(GCurve const& path, double param, CurveLoop const* loop) {
  XYZ point, d1, d2, toCentre;
  path.evaluate(/*normalized=*/false, param, point, d1, d2);
  double curvature;
  if (GCurve::curvature(d1, d2, /*normal=*/nullptr, &curvature, toCentre)) return ERR_FAILURE;
  // A straight stretch has no centre and hence no limit; leaving here also keeps unit() away from
  // a direction without length.
  if (curvature <= DOUBLE_EPS) return ERR_SUCCESS;
  (void)toCentre.unit();
  double below, above;
  if (computeCurveLoopExtents(loop, point, toCentre, TessEpsCntrl(), &below, &above)) return ERR_FAILURE;
  // Reach times curvature is reach over radius. With curvature 0.1 the radius is 10: a loop
  // reaching 8 towards the centre gives 0.8 and passes, one reaching 12 gives 1.2 and is refused.
  // The extent on the side away from the centre does not matter.
  if ((above - DOUBLE_EPS) * curvature >= 1)
    return A_FAIL(ERR_SINGULAR, 5,
                  "Profile curve loop does not lie within the arc's radius when the path curve is arc.");
  return ERR_SUCCESS;
}

// Turns the sections themselves and notes in flipped which ones changed. Pairs in the caller's
// numbers do not fit such a section until followFlippedSections has renumbered them.
Err orientSections(GCurve const& path, Arr<double> const& params, OwnerArr<BlendSection> const& sections,
                   Arr<bool>* flipped) {
  flipped->resize(sections.size());
  for (int i = 0; i < sections.size(); ++i) {
    XYZ tangent;
    path.evaluate(/*normalized=*/false, params[i], nullptr, nullptr, nullptr, tangent);
    // Without a tangent there is no direction to turn the section by.
    if (tangent.isZero()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Path curve is singular.");
    bool isFlipped = false;
    if (Err const err = orientBlendSection(sections[i], tangent, &isFlipped)) return err;
    (*flipped)[i] = isFlipped;
  }
  return ERR_SUCCESS;
}

// Between the numbers of the caller's loops and those of the turned sections, either way. getPairs(i) are those from section i
// to the next.
template <class GetPairs>
Err followFlippedSections(OwnerArr<BlendSection> const& sections, Arr<bool> const& flipped, GetPairs const& getPairs) {
  // The one renumbering serves both directions, from the caller's numbers and back to them, so it
  // has to undo itself when applied twice.
  int const last = sections.size() - 1;
  for (int i = 0; i <= last; ++i) {
    if (!flipped[i]) continue;
    int const count = sections[i]->getNumLoopCurves();
    // Section i is side 0 of the pairs to the next section and side 1 of the pairs from the one
    // before. With 3 sections and only section 1 turned, side 0 of getPairs(1) and side 1 of
    // getPairs(0) change. The first and the last section touch one set.
    if (i < last && remapVertexIndices(0, count, getPairs(i))) return ERR_FAILURE;
    if (i > 0 && remapVertexIndices(1, count, getPairs(i - 1))) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

Err takeGivenPairs(Arr<crs::Set<VertexPair> const*> const& given, OwnerArr<BlendSection> const& sections,
                   Arr<bool> const& flipped, bool validates, Arr<crs::Set<VertexPair>>* pairSets) {
  if (given.size() != sections.size() - 1 || given.find(nullptr) >= 0)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid vertex pairs data for createMultiSectionBlendInternal.");
  // Copies, because the renumbering below would otherwise change the caller's sets.
  for (crs::Set<VertexPair> const* pairs : given) pairSets->append(*pairs);
  if (Err const err = followFlippedSections(sections, flipped, [&](int i) { return &(*pairSets)[i]; })) return err;
  if (!validates || DebugModes::DontValidateVertexPairSet.isSet()) return ERR_SUCCESS;
  // Comes after the renumbering, so that pairs and counts both refer to the turned sections.
  for (int i = 0; i < pairSets->size(); ++i) {
    int const counts[2] = {sections[i]->getNumLoopVertices(), sections[i + 1]->getNumLoopVertices()};
    if (validateVertexPairSet((*pairSets)[i], counts))
      return A_FAIL(ERR_REFUSED, 5, "createMultiSectionBlendInternal: encountered invalid vertex pair set.");
  }
  return ERR_SUCCESS;
}

}

Err createMultiSectionSweptBlend(GCurve const* path, Transport const& transport, Arr<CurveLoop const*>& loops,
                                 Arr<double>& params, Geometry* geometry, BlendHistInfo const& histInfo,
                                 Arr<crs::Set<VertexPair> const*>* pVertexPairs, bool createEndFaces,
                                 bool recomputeParamsForLinearPath, int capFaceHistKey,
                                 CreateSweptSolidOptions const* options) {
  if (!path || !path->isBound() || !geometry)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createMultiSectionSweptBlend.");
  if (loops.size() < 2 || params.size() != loops.size())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid profiles data for createMultiSectionSweptBlend.");
  if (Err const err = checkOpenProfiles(ProfileLoopOpenInfo(&loops, 0, loops.size() - 1), createEndFaces)) return err;

  OwnerArr<BlendSection> sections;
  if (Err const err = makeSections(path, transport, loops, params, &sections)) return err;
  // Without options the check is made. A line is exempt, having no curvature.
  bool const checksReach = !options || options->getCheckWithinRadiusOfCurvatureInCreateMultiSectionSweptBlend();
  if (checksReach && path->curveType() != GCT_LINE) {
    for (int i = 0; i < loops.size(); ++i)
      if (Err const err = checkReachOfProfile(*path, params[i], loops[i])) return err;
  }
  return createMultiSectionBlendInternal(path, transport, sections, params, geometry, histInfo, pVertexPairs,
                                         createEndFaces, recomputeParamsForLinearPath, capFaceHistKey, options);
}

Err createMultiSectionBlendInternal(GCurve const* path, Transport const& transport, OwnerArr<BlendSection>& sections,
                                    Arr<double>& params, Geometry* geometry, BlendHistInfo const& histInfo,
                                    Arr<crs::Set<VertexPair> const*>* pVertexPairs, bool createEndFaces,
                                    bool recomputeParamsForLinearPath, int capFaceHistKey,
                                    CreateSweptSolidOptions const* options) {
  if (!path || !path->isBound() || path->isTooShort() || !geometry)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createMultiSectionBlendInternal");
  if (sections.size() < 2 || params.size() != sections.size())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid section data for createMultiSectionBlendInternal.");
  Arr<bool> flipped;
  if (Err const err = orientSections(*path, params, sections, &flipped)) return err;

  Arr<crs::Set<VertexPair>> pairSets;
  if (pVertexPairs) {
    bool const validates = !options || options->getValidateVertexPairs();
    if (Err const err = takeGivenPairs(*pVertexPairs, sections, flipped, validates, &pairSets)) return err;
  } else {
    // These pairs are found on sections already turned, so they need no renumbering. One set is
    // added a round, which keeps set i between sections i and i + 1.
    for (int i = 0; i + 1 < sections.size(); ++i)
      if (Err const err = createDefaultVertexMappingForBlendSections(sections[i], sections[i + 1], &pairSets.extend()))
        return err;
  }
  return createMultiSectionBlendFaces(path, transport, sections, params, createEndFaces, geometry, histInfo, &pairSets,
                                      recomputeParamsForLinearPath, capFaceHistKey, options);
}

Err createDefaultVertexMapping(GCurve const* path, Transport const& transport, Arr<CurveLoop const*> const& loops,
                               Arr<double>& params, OwnerArr<VtxConnections>* out) {
  if (!out) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid parameter");
  if (!path || !path->isBound() || loops.size() < 2 || params.size() != loops.size())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid parameter");
  OwnerArr<BlendSection> sections;
  if (Err const err = makeSections(path, transport, loops, params, &sections)) return err;
  Arr<bool> flipped;
  if (Err const err = orientSections(*path, params, sections, &flipped)) return err;

  // Emptied only now, so a failure in the steps above leaves the caller's list as it was.
  out->clear();
  for (int i = 0; i + 1 < sections.size(); ++i) out->append(new VtxConnections);
  for (int i = 0; i < out->size(); ++i)
    if (Err const err =
            createDefaultVertexMappingForBlendSections(sections[i], sections[i + 1], (*out)[i]->getVertexPairSetFW()))
      return err;
  // The pairs were found on the turned sections and go back to the caller's numbers here.
  // takeGivenPairs renumbers them once more when they are passed in to a blend.
  return followFlippedSections(sections, flipped, [&](int i) { return (*out)[i]->getVertexPairSetFW(); });
}
