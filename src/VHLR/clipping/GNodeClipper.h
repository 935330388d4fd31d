// Cuts things at planes. A plane is a point with the unit normal towards the side that is kept; what lies within 1e-9
// behind it is still inside.
#pragma once

#include "basalt/geometry/SignOf.h"
#include "pictor/draw/ClipInterface.h"

class Face;
class GBitmap;
class Geometry;
class GPointCloud;
class GPolyCurve;
class GPolyMesh;
class GRichText;
class GText;

// What the parameter of a point on a polyline is: its own, or that of an end of its segment, with the share of the segment
// told apart.
enum ProjPointType : int { ProjPointExact = 0, ProjPointSegmentStart = 1, ProjPointSegmentEnd = 2 };

// Cuts at the active ones among its planes: those that meet the box entered last. Static functions cut at one plane.
//
// Nodes in output arrays are new and the caller's, with one exception: a curve that lies inside is handed back itself.
// Unless a function says otherwise it adds nothing when all or nothing is inside.
class GNodeClipper : public ClipInterface {
 public:
  GNodeClipper() = default;
  explicit GNodeClipper(Arr<double[3]> const& planes, bool strictTextClipping = false);  // all active
  GNodeClipper* clone() const override { return new GNodeClipper(*this); }

  // Strict: a text is outside when a corner of its box is, else when its centre is.
  void setStrictTextClipping(bool on) { m_strictTextClipping = on; }
  bool useStrictTextClipping() const { return m_strictTextClipping; }

  // --- Points, segments, boxes

  NodeClipStatus clipPoint(double const* p) override;
  static NodeClipStatus clipPoint(double const pnt[3], double const planePnt[3], double const planeNormal[3]);
  // The outputs, also those behind `params`, are written whenever something is left.
  NodeClipStatus clipLine(double p0[3], double p1[3], double* params, Arr<double[3]>* starts, Arr<double[3]>* ends,
                          Arr<double[2]>* ranges) override;
  // Shortens the segment. One that only touches the plane from outside is clipped to a point.
  static NodeClipStatus clipLine(double p0[3], double p1[3], double const planePnt[3], double const planeNormal[3]);
  // The box around what is left of a box; written when it was cut.
  NodeClipStatus clipOutline(Outline const& box, Outline* out) const;
  static NodeClipStatus clipOutline(Outline const& box, Outline* out, double const planePnt[3],
                                    double const planeNormal[3]);
  static int sign(double value, double tol = DOUBLE_EPS) { return signOf(value, tol); }
  // The sign of the signed distance, which may be asked for.
  static int findDeviation(double const planePnt[3], double const planeNormal[3], double const pnt[3],
                           double* distance = nullptr, double tol = DOUBLE_EPS);

  // --- Polylines

  // Into one polygon, or else into pieces. The way from the last point back to the first isn't looked at. Both are
  // written whenever something is left, the parameters of pieces when the polyline was cut.
  NodeClipStatus clipPolyLine(Arr<double[3]> const& pnts, Arr<double[3]>* polygon, Arr<Arr<double[3]>>* pieces,
                              double const* params, Arr<double[2]>* outParams, Arr<double[2]>* outFractions) override;
  // Adds the pieces, also when nothing was cut off. A single point is always outside.
  static NodeClipStatus clipPolyLine(Arr<double[3]> const& pnts, double const planePnt[3], double const planeNormal[3],
                                     Arr<double[3]>* polygon, Arr<Arr<double[3]>>* pieces);
  // The length up to each point.
  static void findProjData(Arr<double[3]> const& pnts, Arr<double>& lengths);
  // On the segment from p0 to p1, whose ends have the given parameters.
  static double projPoint(double const pnt[3], double const p0[3], double const p1[3], double const params[2]);
  // On a polyline whose points share the range evenly. The search starts at a segment and tells which one it found.
  static double projPoint(Arr<double[3]> const& pnts, double const pnt[3], double const range[2], int& segment,
                          double* fraction, ProjPointType type);
  // Of pieces cut out of the polyline. With fractions the parameters are those of the ends of segments.
  static void computeClippedPolyLineParams(Arr<double[3]> const& pnts, Arr<Arr<double[3]>> const& pieces,
                                           double const params[2], Arr<double[2]>& outParams,
                                           Arr<double[2]>* outFractions);
  static void computeClippedPolyLineParams(Arr<double[3]> const& pnts, Arr<double[3]> const& piece,
                                           double const params[2], ProjPointType startType, ProjPointType endType,
                                           double outParams[2], double outFractions[2]);

  // --- Meshes

  NodeClipStatus clipPolyMesh(FacetedTopology const* mesh, Owner<FacetedTopology>& out) override;
  // In place. Both lists may be null: they receive the section, geometries of the caller's with a face each. Without a list
  // for the geometry there are no faces either. cap: closes the mesh with the section. hideCutEdges: the new edges along
  // the plane are not drawn.
  static NodeClipStatus clipPolyMesh(FacetedTopology* mesh, double const planePnt[3], double const planeNormal[3],
                                     Arr<GNode*>* sectionNodes, Arr<Face*>* sectionFaces, bool cap, bool hideCutEdges);

  // --- Nodes

  NodeClipStatus clipGNode(GNode* node, Arr<GNode*>* out, double const* pnt, double const* normal) override;
  NodeClipStatus clipGNode(GNode* node, Arr<GNode*>* out) override;
  // With the faces that the planes cut out of bodies and meshes. They belong to geometries in the output.
  NodeClipStatus clipGNode(GNode* node, Arr<GNode*>* out, Arr<Face*>* sections);
  // A loop owns its nodes. What is cut off a closed one is replaced by hidden lines.
  NodeClipStatus clipGNodeLoop(Arr<GNode*>& loop, bool open, double const* pnt, double const* normal) override;
  NodeClipStatus clipGNodeLoop(Arr<GNode*>& loop, bool open) override;
  NodeClipStatus clipGNodeLoop(Arr<GNode*>& loop, bool open, Arr<Arr<GNode*>>* loops) override;

  NodeClipStatus clipGLine(GLine const* line, Arr<GNode*>* out);
  NodeClipStatus clipGCurve(GCurve* curve, Arr<GNode*>* out);
  static NodeClipStatus clipGCurve(GCurve const* curve, Arr<GNode*>* out, double const planePnt[3],
                                   double const planeNormal[3]);
  NodeClipStatus clipGPolyCurve(GPolyCurve const* polyCurve, Arr<GNode*>* out);  // as a closed loop, even an open one
  NodeClipStatus clipGPolyLine(GPolyLine const* polyLine, Arr<GNode*>* out);     // pieces from the last to the first
  // Texts and bitmaps are never cut.
  NodeClipStatus clipGText(GText const* text);
  NodeClipStatus clipGRichText(GRichText const* text);
  NodeClipStatus clipGBitmap(GBitmap const* bitmap);
  NodeClipStatus clipGPointCloud(GPointCloud const* cloud);  // outside when a plane meets its box
  NodeClipStatus clipGeometry(Geometry const* geom, Arr<GNode*>* out, Arr<Face*>* sections);
  NodeClipStatus clipGPolyMesh(GPolyMesh const* mesh, Arr<GNode*>* out, Arr<Face*>* sections);

  // --- State

  NodeClipStatus checkNodeBox(Outline const& box) override;  // all planes, active or not
  // Whatever the answer, popNodeBox must follow.
  NodeClipStatus pushNodeBox(Outline const& box) override;
  void popNodeBox() override;
  // Another number of planes needs a new box.
  void setClipPlanes(Arr<double[3]> const& planes) override { m_clipPlanes = planes; }
  Arr<double[3]> const& getClipPlanes() const override { return m_clipPlanes; }
  void pushClipPlanes(Trf const& trf, bool fromFirst) override;  // fromFirst: transforms those before the first push
  void transformClipPlanes(Trf const& trf) override;
  void popClipPlanes() override;

  void transformGNode(GNode* node, Trf const& trf) override;
  void flipGNode(GNode* node) override;  // curves and polylines only
  void getGNodeEnds(GNode const* node, double start[3], double end[3]) override;
  static bool getGNodeEndPoints(GNode const* node, double start[3], double end[3]);

 private:
  GNodeClipper(double const planePnt[3], double const planeNormal[3], bool strictTextClipping);

  // Clips by one active plane after the other, from the last to the first, until nothing is left.
  template <class Clip>
  NodeClipStatus clipByActivePlanes(Clip const& clip) const {
    NodeClipStatus result = NodeClipInside;
    for (int i = m_clipStatus.size() - 1; i >= 0; --i) {
      if (!m_clipStatus[i]) continue;
      NodeClipStatus const status = clip(m_clipPlanes[2 * i], m_clipPlanes[2 * i + 1]);
      if (status == NodeClipOutside) return NodeClipOutside;
      if (status == NodeClipClipped) result = NodeClipClipped;
    }
    return result;
  }
  void initClipStatus();
  NodeClipStatus clipPolyMesh(FacetedTopology& mesh) const;
  void addSections(FacetedTopology const& mesh, Arr<GNode*>& nodes, Arr<Face*>& faces) const;

  Arr<bool> m_clipStatus;  // for each plane: active
  Arr<Arr<bool>> m_clipStatusStack;
  Arr<double[3]> m_clipPlanes;  // point, normal, point, normal, ...
  Arr<Arr<double[3]>> m_clipPlanesStack;
  bool m_strictTextClipping = false;
};
