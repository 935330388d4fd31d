#include "intersection/faceSurface/FaceAPIUtils.h"

#include "curves/loops/CurveLoop.h"
#include "gensrc/PublicCall.h"

FaceIntersectionFaceResult::Enum FaceAPIUtils::FaceXFaceIntersect(GFace const* face1, GFace const* face2) {
  PublicCall const call;
  call.checkNotNull(face1, "face1");
  call.checkNotNull(face2, "face2");
  return call.translate([&] { return FaceXFaceIntersect_(face1, face2); });
}

FaceIntersectionFaceResult::Enum FaceAPIUtils::FaceXFaceIntersectWithResult(GFace const* face1, GFace const* face2,
                                                                            Owner<GCurve>* resultCurve) {
  PublicCall const call;
  call.checkNotNull(face1, "face1");
  call.checkNotNull(face2, "face2");
  call.checkNotNull(resultCurve, "resultCurve");
  return call.translate([&] { return FaceXFaceIntersectWithResult_(face1, face2, resultCurve); });
}

OwnerArr<CurveLoop> FaceAPIUtils::GetFaceEdgesAsCurveLoops(GFace const* face) {
  PublicCall const call;
  call.checkNotNull(face, "face");
  return call.translate([&] { return GetFaceEdgesAsCurveLoops_(face); });
}
