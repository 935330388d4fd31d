/*
 * Copies the attributes of a face to its bent image and bends the hatching along with it. The base
 * class does the plain copying first. Then the derivative of the bending map, taken at one point
 * of the source face, turns the hatching's direction and the offset of its origin from that point,
 * and the bent face's filling is placed with the results.
 */
#include "solids/bending/GNodeAttributeSurfacePatternBender.h"

#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/FillPattern.h"
#include "pictor/nodes/GFilling.h"
#include "pictor/nodes/brep/GFace.h"
#include "solids/bending/GeometryBender.h"

static char const A_SOURCE[] = "GeometryBendingUtils";

Err GNodeAttributeSurfacePatternBender::setFaceAttributes(GFace* bentFace, GFace const* srcFace) const {
  if (!bentFace || !srcFace)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for GNodeAttributeSurfacePatternBender::setFaceAttributes.");
  if (GNodeAttributeCopier::setFaceAttributes(bentFace, srcFace)) return ERR_FAILURE;
  GFilling const* const srcFilling = srcFace->getFilling();
  // Stands before the check of the table, which may be null as long as the face has no filling.
  if (!srcFilling) return ERR_SUCCESS;
  if (!m_pFillPatternTableInterface)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input for GNodeAttributeSurfacePatternBender::setFaceAttributes: "
                  "m_pFillPatternTableInterface is null.");

  XYZ origin, dir, facePnt, bentFacePnt;
  double scale = 1, uv[2];
  bool flag = false;
  if (srcFilling->getFaceHatchingPlacement(origin, dir, &scale, &flag, uv)) return ERR_FAILURE;
  srcFace->evaluate(uv, facePnt, /*d1=*/nullptr, /*d2=*/nullptr, /*normal=*/nullptr);
  Trf map;
  if (m_pBender->getBendingMapDeriv(facePnt, &map, bentFacePnt)) return ERR_FAILURE;
  map.transformVector(dir);
  // The derivative can stretch the direction, so its length is set back to 1; one that vanishes is
  // a failure.
  if (dir.unit()) return ERR_FAILURE;
  // The origin may lie off the face: as the map goes on straight from the face.
  XYZ offset = origin - facePnt;
  map.transformVector(offset);

  GFilling* const bentFilling = bentFace->getFillingForWrite();
  if (!bentFilling) return A_FAIL(ERR_FAILURE, 8, "No GFilling.");
  ElementId const patternId = srcFilling->getFillPatternId();
  FillPattern const* pattern = nullptr;
  // A default id goes on with a null pattern; any other id must be in the table.
  if (patternId != ElementId()) {
    pattern = m_pFillPatternTableInterface->getFillPattern(patternId);
    if (!pattern) return A_FAIL(ERR_FAILURE, 8, "No FillPattern.");
  }
  (void)bentFilling->placeFaceHatching(bentFacePnt + offset, dir, scale, flag, pattern, patternId,
                                       srcFilling->getFillPatternExtra(), false);
  return ERR_SUCCESS;
}
