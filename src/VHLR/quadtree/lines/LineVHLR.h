// A line to be hidden, or a piece of one.
#pragma once

#include "VHLR/quadtree/objects/ObjectBaseVHLR.h"
#include "basalt/Codes.h"
#include "pictor/nodes/GNode.h"

class Face;
class FaceFaceVHLR;
class FaceVHLR;
class GQuadTreeObjBase;
class GRep;

// Parameters run from 0 to 1 over the points by which the whole line is drawn: point i of n stands at i / (n - 1). The
// object covers those from m_start to m_end.
class LineVHLR : public ObjectBaseVHLR {
 public:
  enum TypeCode : int { TYPE_EDGE = 101, TYPE_POLYLINE = 102, TYPE_CURVE = 103, TYPE_FACET_EDGE = 104 };

  static constexpr uint32_t OUTLINE = 0x2;            // occludes: splits other lines, and is split more finely
  static constexpr uint32_t BOUNDS_FILLING = 0x4;     // of a face whose filling shows
  static constexpr uint32_t EXCLUDED = 0x20;          // neither split nor hidden, and untouched in the output
  static constexpr uint32_t RETOUCH_SEGMENT = 0x40;   // becomes a node of its own; covers nothing
  static constexpr uint32_t FROM_NODE = 0x100;        // a curve, polyline or mesh edge of its own, or of a filling
  static constexpr uint32_t STARTS_LINE = 0x200;      // the first point is taken exactly at m_start
  static constexpr uint32_t ENDS_LINE = 0x400;        // and the last at m_end
  static constexpr uint32_t HAS_OWNER_FACE = 0x1000;  // stays out of the trees
  static constexpr uint32_t KEPT_HIDDEN = 0x80000;    // hidden and drawn as such; always with DONE
  static constexpr uint32_t IN_SILHOUETTE_STYLE = 0x100000;
  static constexpr uint32_t NOT_CUT_BY_FACES = 0x400000;  // a kept hidden line of an element in hidden mode
  static constexpr uint32_t OF_FILLING = ENGINE_MADE | FROM_NODE | HAS_OWNER_FACE;

  GQuadTreeObjBase* m_treeObject = nullptr;  // the first of its segments in a tree, which owns it
  FaceVHLR* m_ownerFace;                     // whose boundary or filling the line belongs to, or null
  double m_start = 0, m_end = 1;
  // Where silhouettes have cut the line it is drawn from and up to its exact points, not those on its chords. Pieces know
  // this too, so that they lie on the line as it is drawn.
  double m_exactStart = 0, m_exactEnd = 1;
  Outline m_viewBox;

  LineVHLR(GInstanceVHLR* instance, int index, FaceVHLR* ownerFace);
  LineVHLR(LineVHLR const& o);  // in no tree
  ~LineVHLR() override;         // its segments count as deleted in their tree

  // Its segments stand in the tree of its holder, and split the lines that they cross.
  bool isOccluding() const { return hasFlag(OUTLINE) && !hasFlag(HAS_OWNER_FACE); }

  // --- The node

  virtual int getTypeCode() const = 0;
  virtual GNode* getGNode() const = 0;
  virtual int getNodeTag() const;                                       // -1: none
  virtual bool isOwnNode(GNode const*) const { return false; }          // whether the line is that edge
  virtual bool isSameHostEdge(LineVHLR const&) const { return false; }  // both are the same edge
  virtual GRep* getParentGRep() const { return nullptr; }               // the parent, if it is a representation
  virtual void setNodes(GNode* node, GNode* parent);                    // edges can't be bound to other nodes
  virtual void release() {}  // before an object is destroyed that is not drawn: deletes a node that the engine made
  virtual bool isVisible() const;         // the node, not the line in the view
  virtual void setVisible(bool visible);  // nodes never become visible again, mesh edges do

  // --- The view

  // Whether the line is drawn at all. keepBetweenBackFaces decides for edges between two faces turned away.
  virtual bool isDrawnInView(bool perspective, bool keepBetweenBackFaces) = 0;
  virtual bool isAcceptedByFilter() const;  // the provider draws lines of this type
  // Marks an edge that is drawn as a silhouette. True: the pieces, perhaps none, take its place.
  virtual bool splitAtLocalSilhouettes(OwnerArr<LineVHLR>&) { return false; }

  // --- Faces

  virtual bool liesOnFace(FaceVHLR const& face) const = 0;
  // Whether the face leaves a point of the line visible. askedToShow, which may be null, is set when the point touches an
  // outline of the face.
  virtual bool isVisibleAgainstFace(FaceVHLR& face, double const viewPnt[3], bool perspective, bool* askedToShow);
  virtual FaceVHLR* getNeighbourFace() const { return nullptr; }  // on the other side of an edge
  virtual void setNeighbourFace(FaceVHLR*) {}
  virtual void findNeighbourFace(crs::Map<Face const*, FaceFaceVHLR*> const&) {}

  // --- Points, in model coordinates unless said otherwise

  virtual void evaluate(double t, double pnt[3]) const = 0;
  virtual int getPointCount() const = 0;
  virtual int getPolyLinePointCount() const { return -1; }  // of a polyline; -1 for others
  // A curve is sampled once for many calls of getPoint.
  virtual void fillParameterCache(Arr<double>&) const {}
  virtual void getPoint(int i, double pnt[3], Arr<double> const& cache) const = 0;
  void getPoints(Arr<double[3]>& pnts, bool perspective, bool toView) const;  // of the whole line
  // Of the piece, in view coordinates; perspective: divided.
  virtual void getViewPoints(Arr<double[3]>& pnts, bool perspective) const;
  // A point inside the range, in view coordinates, that stands for all of it. It avoids special places.
  virtual void getTestPoint(double pnt[3], double t0, double t1) const;
  // The same place of the piece as it is drawn. False: that is the test point.
  virtual bool getDrawnTestPoint(double*) const { return false; }

  // --- Pieces

  virtual Owner<LineVHLR> clone() const = 0;
  // Cuts the node itself. The two parts replace what the owners held; reversed: the second runs against the line.
  virtual Err splitAt(double t, Owner<LineVHLR>& first, Owner<LineVHLR>& second, bool& reversed) = 0;
  // A new node for the piece; null when there is none.
  virtual Owner<GNode> makePieceNode(double t0, double t1) const = 0;

 protected:
  virtual void getOwnPoints(Arr<double[3]>& pnts) const = 0;  // of the whole line
};

// An odd share of the range, so that no vertex or middle is met.
double getTestParam(double t0, double t1);
