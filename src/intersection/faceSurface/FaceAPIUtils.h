// The public operations on graphics faces that belong to this module.
#pragma once

#include "basalt/Containers.h"
#include "gensrc/PublicEnums.h"

class CurveLoop;
class GCurve;
class GFace;

// A face of another kind is an InternalException.
class FaceAPIUtils : public ReferenceableClass {
 public:
  // Whether there is one curve in which the faces, or else their surfaces, meet.
  static FaceIntersectionFaceResult::Enum FaceXFaceIntersect(GFace const* face1, GFace const* face2);
  static FaceIntersectionFaceResult::Enum FaceXFaceIntersectWithResult(GFace const* face1, GFace const* face2,
                                                                       Owner<GCurve>* resultCurve);
  static OwnerArr<CurveLoop> GetFaceEdgesAsCurveLoops(GFace const* face);

 protected:
  FaceAPIUtils() = default;

 private:
  static FaceIntersectionFaceResult::Enum FaceXFaceIntersect_(GFace const* a, GFace const* b);
  static FaceIntersectionFaceResult::Enum FaceXFaceIntersectWithResult_(GFace const* a, GFace const* b,
                                                                        Owner<GCurve>* curve);
  static OwnerArr<CurveLoop> GetFaceEdgesAsCurveLoops_(GFace const* face);
};
