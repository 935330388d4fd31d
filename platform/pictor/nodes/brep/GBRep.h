// Bodies made of faces.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Geometry.h"
#include "pictor/nodes/GNode.h"

// Walks the faces of a body in storage order, each followed by its regions if wanted.
//
// With activeOnly, inactive faces with their regions and null entries are passed over; else a null entry is yielded. Faces
// may be switched off or appended under way; after a removal, start again.
class GFaceIter {
 public:
  explicit GFaceIter(GBRep const* brep = nullptr, bool activeOnly = false, bool withRegions = false);
  bool isDone() const;
  void increment();
  GFace* current() const;
  bool operator==(GFaceIter const& o) const;  // all finished iterators are equal
  bool operator!=(GFaceIter const& o) const { return !(*this == o); }
  void rebind(GBRep const* brep, int first);  // keeps the two switches

 private:
  void step();
  void skipUnwanted();

  GBRep const* m_pBRep;
  int m_idx = 0, m_region = -1;  // -1: the face itself
  bool m_activeOnly, m_withRegions;
};
using ConstGFaceIter = GFaceIter;

// A body. Its sub-nodes are the faces, active or not; the edges are reached through them.
class GBRep : public GNode {
  A_RUNTIME(GBRep, GNode)

  OwnerArr<GFace> m_faces;  // has null entries while a copy refills it

  GBRep();
  GBRep(GBRep const& o);  // no faces
  ~GBRep() override;
  GNodeType getGNodeType() const override;
  int numSubNodes() const override;
  GNode* getSubNode(int i) override;
  GNode const* getSubNode(int i) const override;

  virtual void unsetGeometryTag() = 0;
  virtual int allEdgeCount() const = 0;
  virtual Err findExtremaInDirection(double const* dir, double* range, double const* origin) const = 0;
  virtual GBRep* copyAllWithoutGeomGenerator() const = 0;

 private:
  virtual GNode* getEdgeForIdx_DO_NOT_USE(int i) const = 0;

 public:
  void initIter(GFaceIter* iter, int first = 0, bool = false) const;
  // A point on the body, rather on an edge than on a face; fails when there is neither.
  Err getPntNearGeom(XYZ* out) const;
};
