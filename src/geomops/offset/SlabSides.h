// The sides of a slab between two offset copies of a face.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class Edge;
class Face;
class Geometry;
class TessEpsCntrl;

// An edge of the face that was thickened, and what stands on it.
struct SlabEdge {
  Edge const* m_pSource = nullptr;
  Edge* m_pCopies[2] = {nullptr, nullptr};     // on the bottom and on the top face
  Face* m_pSideFace = nullptr;                 // on the other side of both copies
  Edge* m_pSideEdges[2] = {nullptr, nullptr};  // where the source starts and ends in its loop
};

// A slab under construction. Its bottom face looks down, so that the bottom loops run against those of the source.
struct Slab {
  Geometry* m_pGeom;
  Face* m_pCaps[2];  // bottom and top

  // Puts a side face between the copies. They are left with their ends alone.
  // Corners: at the start and the end of the bottom curve, then of the top curve, as the loop of the source runs.
  void attachSideFace(SlabEdge& edge, Face* sideFace, UV const (&corners)[2][2]) const;

  // Joins the side faces along a loop of the source, once all are attached: makes the side edges, moves the corners to where
  // three surfaces meet, traces the edges between them, and turns the side faces outwards.
  Err joinSideFaces(Arr<SlabEdge>& loop, TessEpsCntrl const& tol) const;

 private:
  void makeSideEdge(SlabEdge& before, SlabEdge& after) const;
  Err refineCorner(SlabEdge& before, SlabEdge& after, int row) const;
  Err turnSideFaceOutwards(SlabEdge const& edge) const;
};
