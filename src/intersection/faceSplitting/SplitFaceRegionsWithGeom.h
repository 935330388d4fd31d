// The regions of a face clipped to another geometry, such as a section box.
#pragma once

#include "basalt/Codes.h"
#include "pictor/draw/BoundedSpace.h"

class Face;
class Geometry;

// Decides about regions that the splitter doesn't cross.
class AuxClassifier {
 public:
  virtual bool faceIsInside(Face const* pFace) const = 0;

 protected:
  AuxClassifier() = default;
  AuxClassifier(AuxClassifier const&) = default;
  AuxClassifier& operator=(AuxClassifier const&) = default;
  ~AuxClassifier() = default;  // never deleted through this class
};

// By the centre of the face's envelope.
class BoundedSpaceAuxClassifier final : public AuxClassifier {
 public:
  explicit BoundedSpaceAuxClassifier(BoundedSpace const& boundedSpace) : m_boundedSpace(boundedSpace) {}

  bool faceIsInside(Face const* pFace) const override;

 private:
  BoundedSpace m_boundedSpace;
};

// Leaves of each region the part behind the normals of the splitter's faces. Regions that are not crossed stay if the
// classifier says so; without one they go.
//
// The geometry takes the regions over while they are split. It owns their edges afterwards, and keeps the face objects that
// were used, inactive. After a failure the face has no regions.
Err splitFaceRegionsWithGeom(Face* pFace, Geometry* pGeom, Geometry const* pGeomSplitter,
                             AuxClassifier const* pClassifier);
