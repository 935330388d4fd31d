// Faces and edges as they were before a change.
#pragma once

#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/Surface.h"

class Edge;
class Face;
class GNode;
class GeomGenerator;
class GeomTable;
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
  FaceGeometry(FaceGeometry const& other);
  FaceGeometry(FaceGeometry&& other) = default;
  FaceGeometry& operator=(FaceGeometry other);
  GNode* restoreNode(GNode* node, Geometry* geom) const override;
  bool equalsNode(GNode const* node) const override;

 private:
  bool m_flipOrient = false;
  Owner<Surface> m_pSurf;  // with its envelope
};

// The backups of a geometry's edges by tag. The first one of a tag stays.
class EdgeBackupMgr {
  A_RUNTIME_PLAIN(EdgeBackupMgr)

  int size() const { return int(m_edgeBackup.size()); }
  bool hasEdge(int tag) const { return m_edgeBackup.count(tag) > 0; }
  void clear() { m_edgeBackup.clear(); }

  void saveEdge(Edge const& edge);
  void saveEdge(int tag, EdgeGeometry const& geometry);
  void clearUnnecessaryBackups(GeomTable const& table);  // those that the nodes in the table still equal
  // A new edge of the geometry, from the one in the table or its backup; null when there is neither.
  Edge* restoreEdge(GeomTable const& table, int tag, Geometry* geom) const;
  // Puts edges in their former shape back under their tags; the changed ones get new tags.
  void remakeOriginalEdges(GeomGenerator& generator, Arr<Geometry*> const& geoms) const;

 private:
  crs::Map<int, EdgeGeometry> m_edgeBackup;
};

// The same for faces.
class FaceBackupMgr {
  A_RUNTIME_PLAIN(FaceBackupMgr)

  int size() const { return int(m_faceBackup.size()); }
  bool hasFace(int tag) const { return m_faceBackup.count(tag) > 0; }
  void clear() { m_faceBackup.clear(); }

  void saveFace(Face const& face);
  void saveFace(int tag, FaceGeometry const& geometry);
  void clearUnnecessaryBackups(GeomTable const& table);
  Face* restoreFace(GeomTable const& table, int tag, Geometry* geom) const;

 private:
  crs::Map<int, FaceGeometry> m_faceBackup;
};
