#include "solids/sweeps/CreateSweepAlongLine.h"

#include "curves/loops/CurveLoop.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/revolve/SolidStyles.h"
#include "solids/sweeps/CreateSweepAlongGenericCurve.h"
#include "solids/sweeps/MiterFace.h"
#include "solids/sweeps/SweepValidator.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

Err createSweepAlongLine(OwnerArr<CurveLoop>* profileLoops, Frame const* frame, GCurve const* line,
                         FaceHist const* startFaceHist, FaceHist const* endFaceHist, Surface* startMiterSurf,
                         Surface* endMiterSurf, SweepSegmentFaces* pSegFaces, SweepValidator* validator, Geometry* geom,
                         ElementId gStyleId, ElementId materialId, bool noUserMiters) {
  if (!profileLoops || !frame || !line || !startMiterSurf || !endMiterSurf || !pSegFaces || !validator || !geom)
    return ERR_BAD_ARGUMENTS;
  if (validator->validateMiters(profileLoops, frame, startMiterSurf, endMiterSurf) == ERR_ON_BOUNDARY)
    return ERR_SINGULAR;

  // The normals of mitres made for the sweep look along the path; the faces look out of the piece.
  Surface const* const miters[2] = {startMiterSurf, endMiterSurf};
  FaceHist const* const hists[2] = {startFaceHist, endFaceHist};
  SolidStyles const styles{gStyleId, materialId};
  bool looksAlongPath[2] = {true, true};
  for (int end : {0, 1}) {
    if (!noUserMiters && compareSurfCrvOrientation(miters[end], line, line->getEndParam(end), &geom->getTessEpsCntrl(),
                                                   &looksAlongPath[end]))
      return ERR_FAILURE;
  }
  Face* faces[2];
  for (int end : {0, 1}) {
    bool const isFlipped = end == 0 ? looksAlongPath[end] : !looksAlongPath[end];
    faces[end] = makeMiterFace(*miters[end], hists[end], geom, isFlipped);
    if (!faces[end]) return ERR_FAILURE;
    styles.apply(faces[end]);
  }

  XYZ tangent;
  line->evaluate(/*normalized=*/true, 0, nullptr, nullptr, nullptr, tangent);
  if (geom->extrudeCurveLoopsBetweenFaces(faces[0], faces[1], tangent, *profileLoops, line->getTag(), line->getTag(),
                                          /*firstLoops=*/nullptr, /*secondLoops=*/nullptr, gStyleId, materialId))
    return ERR_TOPOLOGY;
  pSegFaces->pStartFace = faces[0];
  pSegFaces->pEndFace = faces[1];
  return ERR_SUCCESS;
}
