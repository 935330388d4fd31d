// Walks over the faces of a geometry, without their regions.
//
//   for (ActiveFaceIter it(&geometry); !it.isDone(); it.increment()) use(it.data());
#pragma once

#include "pictor/nodes/brep/GBRep.h"
#include "topology/faces/Face.h"

template <class FacePtr, bool activeOnly>
class FaceIterOf : public GFaceIter {
 public:
  explicit FaceIterOf(GBRep const* brep = nullptr) : GFaceIter(brep, activeOnly, /*withRegions=*/false) {}
  FacePtr data() const { return static_cast<FacePtr>(current()); }
};

using FaceIter = FaceIterOf<Face*, false>;
using ConstFaceIter = FaceIterOf<Face const*, false>;
using ActiveFaceIter = FaceIterOf<Face*, true>;
using ConstActiveFaceIter = FaceIterOf<Face const*, true>;
