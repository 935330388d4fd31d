/*
 * Sweeps a profile along a path curve that isn't a line, and trims the ends to mitre surfaces.
 * createSweepSegment first makes the piece with two flat end faces; then a face is built on each
 * mitre surface given, and SewShell puts it in the place of the flat one. All mitre faces are
 * ready before the first sewing, and an end without a mitre surface keeps its flat face.
 * compareSurfCrvOrientation settles which way a mitre face has to look when the caller supplied a
 * surface.
 */
#include "solids/sweeps/CreateSweepAlongGenericCurve.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/sewing/SewShell.h"
#include "pictor/curves/GCurve.h"
#include "solids/sweeps/CreateSweepSegment.h"
#include "solids/sweeps/MiterFace.h"
#include "solids/sweeps/SweepValidator.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "CreateSweptSolid";

// Puts a face on the mitre surface in the place of a flat end face.
static Err replaceEndFace(Geometry* geom, Face const* miterFace, SewShellDirFlag direction, bool isOpenEnd,
                          Face** endFace) {
  Arr<Face const*> targets;
  targets.append(miterFace);
  crs::Set<Face*> replaced;
  replaced.insert(*endFace);
  Arr<Face*> newFaces;
  if (SewShell(geom, &targets, &replaced, direction, &newFaces, /*allowFixingInvalidSideFaces=*/false, isOpenEnd))
    return ERR_TOPOLOGY;
  // One end face is exchanged for one mitre face, and pSegFaces has room for just one face at each
  // end. With any other count *endFace keeps its old value.
  if (newFaces.size() != 1) return A_FAIL(ERR_TOPOLOGY, 5, "Mitering produced wrong number of faces.");
  *endFace = newFaces[0];
  return ERR_SUCCESS;
}

Err createSweepAlongGenericCurve(OwnerArr<CurveLoop>* profileLoops, Frame const* frame, Transport const* transport,
                                 GCurve const* pathCurve, double const* params, Surface* startMiterSurf,
                                 Surface* endMiterSurf, SweepValidator* validator, SweepSegmentFaces* pSegFaces,
                                 Geometry* geom, ElementId gStyleId, ElementId materialId, bool noUserMiters,
                                 bool const* openEnds, CreateSweptSolidOptions const* options) {
  if (!pathCurve || !pathCurve->isBound())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createSweepAlongGenericCurve.");
  if (pathCurve->curveType() == GCT_LINE)
    return A_FAIL(ERR_FAILURE, 5, "createSweepAlongGenericCurve called for a line.");
  // Checked before any geometry is made. Whatever error the validator returns is reported as
  // ERR_SINGULAR.
  if (validator->validateSweep(pathCurve, transport, profileLoops, frame)) return ERR_SINGULAR;

  Face* endFaces[2] = {nullptr, nullptr};
  int const id = pathCurve->getTag();
  // The piece runs between params, which a mitre may have moved away from the curve's own ends.
  if (Err const err = createSweepSegment(*profileLoops, transport, pathCurve, params, geom, &endFaces[0], &endFaces[1],
                                         id, id, gStyleId, materialId, options))
    return err == ERR_SINGULAR ? err : ERR_FAILURE;

  Surface const* const miters[2] = {startMiterSurf, endMiterSurf};
  // These only serve as patterns for SewShell and are freed on return; the faces that stay in the
  // solid are the ones it hands back.
  Owner<Face> miterFaces[2];
  bool looksAlongPath = true;
  for (int end : {0, 1}) {
    if (!miters[end]) continue;
    // If all mitres were made by the caller's own code path, looksAlongPath stays true and nothing
    // is flipped. Otherwise both ends are compared, and each comparison overwrites the flag, so
    // the start's result can't leak into the end's.
    if (!noUserMiters && compareSurfCrvOrientation(miters[end], pathCurve, pathCurve->getEndParam(end),
                                                   &geom->getTessEpsCntrl(), &looksAlongPath))
      return ERR_FAILURE;
    miterFaces[end].reset(makeMiterFace(*miters[end], /*hist=*/nullptr, /*geom=*/nullptr, !looksAlongPath));
    if (!miterFaces[end]) return ERR_FAILURE;
  }
  *pSegFaces = {endFaces[0], endFaces[1]};

  // The new faces look along the path, and the sides run on to them against it at the start and along it at the end.
  SewShellDirFlag const directions[2] = {SSD_AGAINST_NORMAL, SSD_ALONG_NORMAL};
  // These point into pSegFaces, so each sewing replaces the flat face recorded there.
  Face** const results[2] = {&pSegFaces->pStartFace, &pSegFaces->pEndFace};
  for (int end : {0, 1}) {
    if (!miterFaces[end]) continue;
    // Without openEnds both ends count as open.
    if (Err const err =
            replaceEndFace(geom, miterFaces[end].get(), directions[end], !openEnds || openEnds[end], results[end]))
      return err;
  }
  return ERR_SUCCESS;
}

// Tells whether the surface normal at a point of the curve looks along the curve: the sign of
// tangent * normal decides. A tangent (0,1,0) gives true with the normal (0,0.6,0.8), as the
// product is 0.6, and false with (0,-1,0).
Err compareSurfCrvOrientation(Surface const* surface, GCurve const* curve, double param, TessEpsCntrl const* tol,
                              bool* pSameDir) {
  if (!surface || !curve) return ERR_BAD_ARGUMENTS;
  if (pSameDir) *pSameDir = false;
  double range[2];
  curve->getEndParams(range);
  if (param < range[0] - DOUBLE_EPS || param > range[1] + DOUBLE_EPS) return ERR_BAD_ARGUMENTS;

  XYZ pnt, tangent, normal;
  curve->evaluate(/*normalized=*/false, param, pnt, nullptr, nullptr, tangent);
  UV uv;
  double dist;
  // The normal is taken at the projected point, which means something for the curve only if the
  // curve meets the surface there.
  if (surface->projectPntToSurf(pnt, uv, &dist) || dist > tol->getVertexEps())
    return A_FAIL(ERR_FAILURE, 5, "compareSurfCrvOrientation: Could not project point to surface.");
  surface->evaluate(uv, nullptr, nullptr, nullptr, normal);
  double const along = vecDot(tangent, normal);
  // A curve that runs within the surface at this point, as with the normal (0,0,1) and the tangent
  // (0,1,0), has no side to choose.
  if (std::fabs(along) <= DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5, "compareSurfCrvOrientation: Can not orient surface with respect to curve.");
  if (pSameDir) *pSameDir = along > 0;
  return ERR_SUCCESS;
}
