// An edge of a face.
#pragma once

#include "VHLR/quadtree/lines/LineVHLR.h"

class Edge;
class Geometry;

// Parameters run from 0 to 1 over the whole edge, not over the piece. A clone shares the edge with
// its source, while each line from splitAt has an edge of its own. Destroying a line leaves its
// edge in the geometry.
class EdgeVHLR : public LineVHLR {
 public:
  Edge* m_edge;      // not owned, never null; and so the next
  Geometry* m_geom;  // holds the edge
  // Not owned. Null until findNeighbourFace or setNeighbourFace sets it; copies take it along.
  FaceVHLR* m_neighbourFace = nullptr;

  // The edge, the geometry and the owner face must not be null. `context` serves just the question
  // whether a visible filling adjoins the edge.
  EdgeVHLR(GInstanceVHLR* instance, GInstanceVHLR const* context, int index, FaceVHLR* ownerFace, Edge* edge,
           Geometry* geom);
  EdgeVHLR(EdgeVHLR const& o, Edge* edge);
  ~EdgeVHLR() override;

  int getTypeCode() const override { return TYPE_EDGE; }
  GNode* getGNode() const override;
  bool isOwnNode(GNode const* node) const override;
  bool isSameHostEdge(LineVHLR const& other) const override;
  bool isDrawnInView(bool perspective, bool keepBetweenBackFaces) override;
  bool splitAtLocalSilhouettes(OwnerArr<LineVHLR>& pieces) override;
  bool liesOnFace(FaceVHLR const& face) const override;
  bool isVisibleAgainstFace(FaceVHLR& face, double const viewPnt[3], bool perspective, bool* askedToShow) override;
  FaceVHLR* getNeighbourFace() const override { return m_neighbourFace; }
  void setNeighbourFace(FaceVHLR* face) override { m_neighbourFace = face; }
  void findNeighbourFace(crs::Map<Face const*, FaceFaceVHLR*> const& faces) override;
  void evaluate(double t, double pnt[3]) const override;
  int getPointCount() const override;
  // The cache is ignored, because the points are stored with the edge.
  void getPoint(int i, double pnt[3], Arr<double> const& cache) const override;
  void getViewPoints(Arr<double[3]>& pnts, bool perspective) const override;
  bool getDrawnTestPoint(double pnt[3]) const override;
  Owner<LineVHLR> clone() const override;
  Err splitAt(double t, Owner<LineVHLR>& first, Owner<LineVHLR>& second, bool& reversed) override;
  Owner<GNode> makePieceNode(double t0, double t1) const override;

 protected:
  void getOwnPoints(Arr<double[3]>& pnts) const override;

 private:
  // Takes a parameter of the whole edge and gives a point before the view transformation.
  void placeOnChord(double t, double pnt[3]) const;
  void placeEnd(double t, uint32_t exactFlag, double pnt[3]) const;  // of the piece, given on a chord of the edge
  Face* getFaceForPoints() const;                                    // a curved one, where there is a choice
};
