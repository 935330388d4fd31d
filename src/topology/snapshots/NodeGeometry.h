// Faces and edges as they were before a change.
#pragma once

#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/Surface.h"

class Edge;
class Face;
class GNode;
class Geometry;

// What a node was like, apart from its neighbours.
class NodeGeometry : public AObject {
  A_RUNTIME(NodeGeometry, AObject)

  // Gives the node its former shape. Null: a new one, which the geometry owns. A node of another kind gives null.
  virtual GNode* restoreNode(GNode* node, Geometry* geom) const = 0;
  virtual bool equalsNode(GNode const* node) const = 0;
};

class EdgeGeometry : public NodeGeometry {
  A_RUNTIME(EdgeGeometry, NodeGeometry)

  EdgeGeometry() = default;
  explicit EdgeGeometry(Edge const& edge);
  GNode* restoreNode(GNode* node, Geometry* geom) const override;
  bool equalsNode(GNode const* node) const override;

 private:
  Arr<EdgePnt> m_interiorEdgePnts;
  EdgePnt m_firstAndLastEdgePnts[2];
  uint8_t m_flags = 0;
};

class FaceGeometry : public NodeGeometry {
  A_RUNTIME(FaceGeometry, NodeGeometry)

  FaceGeometry() = default;
  explicit FaceGeometry(Face const& face);
  FaceGeometry(Owner<Surface> surface, bool flipOrient);
  FaceGeometry(FaceGeometry const& other);
  FaceGeometry(FaceGeometry&& other) = default;
  FaceGeometry& operator=(FaceGeometry other);
  GNode* restoreNode(GNode* node, Geometry* geom) const override;
  bool equalsNode(GNode const* node) const override;

 private:
  bool m_flipOrient = false;
  Owner<Surface> m_pSurf;  // with its envelope
};
