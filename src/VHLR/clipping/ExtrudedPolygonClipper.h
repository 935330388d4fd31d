// Crops a view to a polygon that is extruded along the normal of its plane.
#pragma once

#include "VHLR/clipping/GNodeClipper.h"

// Planes in front and at the back only reject what lies wholly beyond them.
//
// The walls cut as whole planes. So a curve may come in several pieces that meet, and a closed loop in several cells.
class ExtrudedPolygonClipper : public ClipInterface {
 public:
  // direction: the axis about which loops are oriented. clipPlanes: front and back. Null when the polygon has fewer than
  // three points or its first three lie on a line.
  static Owner<ExtrudedPolygonClipper> create(XYZ const& direction, Arr<XYZ> const& polygon,
                                              Arr<double[3]> const& clipPlanes);
  ExtrudedPolygonClipper(ExtrudedPolygonClipper const& other);  // without what was pushed
  ExtrudedPolygonClipper* clone() const override { return new ExtrudedPolygonClipper(*this); }

  NodeClipStatus clipGNode(GNode* node, Arr<GNode*>* out) override;     // curves, polylines, chains of curves, texts
  NodeClipStatus clipGNodeLoop(Arr<GNode*>& loop, bool open) override;  // open ones only
  NodeClipStatus clipGNodeLoop(Arr<GNode*>& loop, bool open, Arr<Arr<GNode*>>* loops) override;
  // At the walls alone. The first piece is also written to the ends and to `params`.
  NodeClipStatus clipLine(double p0[3], double p1[3], double* params, Arr<double[3]>* starts, Arr<double[3]>* ends,
                          Arr<double[2]>* ranges) override;
  NodeClipStatus clipPolyLine(Arr<double[3]> const& pnts, Arr<double[3]>* polygon, Arr<Arr<double[3]>>* pieces,
                              double const* params, Arr<double[2]>* outParams, Arr<double[2]>* outFractions) override;
  NodeClipStatus checkNodeBox(Outline const& box) override { return m_planeClipper.checkNodeBox(box); }

  Arr<double[3]> const& getClipPlanes() const override { return m_frame.sidePlanes; }
  void pushClipPlanes(Trf const& trf, bool fromFirst) override;
  void transformClipPlanes(Trf const& trf) override;
  void popClipPlanes() override;

  void transformGNode(GNode* node, Trf const& trf) override { m_planeClipper.transformGNode(node, trf); }
  void flipGNode(GNode* node) override { m_planeClipper.flipGNode(node); }
  void getGNodeEnds(GNode const* node, double start[3], double end[3]) override;

  // These only warn, besides what they do to the planes in front and at the back.
  NodeClipStatus clipGNode(GNode* node, Arr<GNode*>* out, double const* pnt, double const* normal) override;
  NodeClipStatus clipGNodeLoop(Arr<GNode*>& loop, bool open, double const* pnt, double const* normal) override;
  NodeClipStatus clipPoint(double const* p) override;
  NodeClipStatus clipPolyMesh(FacetedTopology const* mesh, Owner<FacetedTopology>& out) override;
  NodeClipStatus pushNodeBox(Outline const& box) override;
  void popNodeBox() override;
  void setClipPlanes(Arr<double[3]> const& planes) override;

 private:
  // What moves with the coordinates.
  struct Frame {
    XYZ direction, origin, xAxis, yAxis;
    Arr<double[3]> sidePlanes;  // a point and the normal for each wall

    void transform(Trf const& trf);
  };
  using Loops = Arr<Arr<GNode*>>;

  ExtrudedPolygonClipper(Frame const& frame, Arr<double[2]> const& polygon, Arr<double[3]> const& clipPlanes)
      : m_frame(frame), m_polygon(polygon), m_planeClipper(clipPlanes) {}

  bool isPointWithinPolygon(XYZ const& pnt) const;

  // Curves
  Arr<double> findAllClipParams(GCurve const& curve) const;  // ascending, with the ends
  bool isCurveSegmentWithinPolygon(GCurve const& curve, double start, double end) const;
  Arr<GNode*> findClippedSegments(GCurve const& curve, Arr<double> const& params, bool insideOnly) const;
  NodeClipStatus clipGCurve(GCurve const& curve, Arr<GNode*>& out) const;
  NodeClipStatus clipGPolyCurve(GPolyCurve const& polyCurve, Arr<GNode*>& out) const;

  // Polylines
  Arr<double[3]> addPlaneIntersectionPoints(Arr<double[3]> const& pnts, Arr<int>* crossings) const;
  NodeClipStatus clipPolyLineVertices(Arr<double[3]> const& pnts, Arr<Arr<double[3]>>& pieces) const;
  NodeClipStatus clipGPolyLine(GPolyLine const& polyLine, Arr<GNode*>& out) const;

  // Loops
  NodeClipStatus clipOpenGNodeLoop(Arr<GNode*>& loop);
  NodeClipStatus clipClosedGNodeLoop(Arr<GNode*>& loop, Loops& loops) const;
  void splitGNode(GNode const& node, Arr<GNode*>& out) const;
  void splitGPolyLine(GPolyLine const& polyLine, Arr<GNode*>& out) const;
  Loops createDisjointClosedLoops(Arr<GNode*>& pieces, bool isCCW) const;
  void divideSplitClosedLoopByPlane(Arr<GNode*> const& loop, bool isCCW, double const* planePnt,
                                    double const* planeNormal, Arr<GNode*>& front, Arr<GNode*>& back) const;
  void fillGaps(Arr<GNode*>& loop) const;
  bool isGNodeLoopCCW(Arr<GNode*> const& loop) const;
  XYZ getInwards(XYZ const& dir, bool isCCW) const;
  bool isLoopWithinPolygon(Arr<GNode*> const& loop, bool isCCW) const;
  bool isPointOnWall(XYZ const& pnt) const;

  Frame m_frame;
  Arr<double[2]> m_polygon;  // in the plane of the two axes
  Arr<Frame> m_frameStack;
  GNodeClipper m_planeClipper;
};
