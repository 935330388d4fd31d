// A face that hides lines, and whose filling may be hidden.
#pragma once

#include "VHLR/quadtree/objects/ObjectBaseVHLR.h"
#include "pictor/nodes/GNode.h"

class Edge;
class GQuadTree;
class LineVHLR;
class LinesOfEdges;

class FaceVHLR : public ObjectBaseVHLR {
 public:
  enum TypeCode : int { TYPE_FACE = 201, TYPE_MESH = 202, TYPE_TEXT = 203, TYPE_TAG = 204 };

  static constexpr uint32_t FILLED = 0x4;          // has a filling to draw
  static constexpr uint32_t REGION = 0x8;          // split off from another; hides nothing itself
  static constexpr uint32_t IN_OWN_STYLE = 0x80;   // retouched with the style that its extra index names
  static constexpr uint32_t FILL_CROSSED = 0x800;  // something runs through the face
  static constexpr uint32_t NO_FILLING = 0x4000;   // no region of it shows
  static constexpr uint32_t NOT_HIDING = 0x8000;   // stays out of the trees
  static constexpr uint32_t FILL_VISIBLE = 0x20000000;

  Outline m_viewBox;

  FaceVHLR(GInstanceVHLR* instance, int index);
  FaceVHLR(FaceVHLR const&) = default;
  ~FaceVHLR() override;

  virtual int getTypeCode() const = 0;
  bool isAnnotation() const { return getTypeCode() == TYPE_TEXT || getTypeCode() == TYPE_TAG; }
  virtual GNode* getGNode() const = 0;
  virtual void setNodes(GNode*, GNode*) {}  // binds to another face and its geometry
  virtual Owner<FaceVHLR> clone() const = 0;
  virtual void discard() {}  // before a face is destroyed that isn't needed: removes a copy that the engine made
  virtual bool isHidden() const { return false; }  // the node is

  // --- What a face is

  virtual bool isPlanar() const { return false; }
  virtual bool isEdgeOfFace(Edge const*) const { return false; }
  virtual int countOuterLoops() const { return 1; }
  virtual FaceVHLR* getBaseFace() const { return nullptr; }  // from which this one was cut
  virtual void setBaseFace(FaceVHLR*) {}
  virtual int getIndex() const { return -1; }  // a style of its own
  virtual void setIndex(int) {}

  // --- The face in the view

  virtual void addViewPointsToOutline(Outline& out) const = 0;
  // As the view shows them: cropped, and divided in a perspective view.
  virtual void addProjectedPointsToOutline(Outline& out) const = 0;
  // Turned away from the viewer or seen edge-on. planarOnly: no curved face is. Two-sided faces aren't either, unless
  // ignoreNodeFlags is set.
  virtual bool isBackFacing(bool, bool, bool) const { return false; }
  virtual bool getInteriorPoint(double viewPnt[3]) const = 0;  // false: none
  // Around many calls of intersectViewRay, between which the loops of the face stay as they are.
  virtual void buildLoopTree() {}
  virtual void deleteLoopTree() {}
  // Where the line of sight through the point meets the inside of the face, next to the point.
  virtual bool intersectViewRay(double const*, bool, double*, double*) const { return false; }

  // --- Hiding

  // Whether the face leaves the point visible. isOwnFace: the point is on a line of the face. touchesOutline may be null,
  // and is only ever set.
  virtual bool isPointVisible(double const*, bool, bool, bool*) { return true; }
  // Appends the parameters at which segment number `segment`, from 1, of a line of numPnts points passes through the face.
  // The ends are in view coordinates, not divided. False: the line runs along the next face, and doesn't cross the filling.
  virtual bool findCrossings(double const*, double const*, int, int, Arr<double>&) { return true; }
  virtual void buildTriangleTree() {}  // of a mesh; also made on first use
  virtual void deleteTriangleTree() {}

  // --- Silhouettes

  // Splits the lines at the silhouettes of a curved face and appends these. Filled faces are cut along them into new faces.
  // True: the face is to be dropped. Who calls this for many faces gives the lines' edges too; then replaced lines leave
  // null slots until that record goes.
  virtual bool applySilhouettes(OwnerArr<LineVHLR>&, OwnerArr<FaceVHLR>&, bool, LinesOfEdges* = nullptr) {
    return false;
  }

  // --- Fillings

  virtual void appendToTree(GQuadTree&, bool) const {}  // the segments of the outline
  // Appends faces for the regions into which the lines cut this one.
  virtual void rebuildVisibleRegion(OwnerArr<LineVHLR> const&, bool, OwnerArr<FaceVHLR>&) {}
  // Appends the lines of the filling. False: it can't be drawn by lines.
  virtual bool buildFillBoundary(bool, double, OwnerArr<LineVHLR>&) { return false; }
  virtual void rebuildFilling(double, OwnerArr<LineVHLR>&) {}  // from the visible pieces of those lines
  virtual void clearHatching() {}
  virtual void takeFillingFrom(FaceVHLR const&) {}  // the one that the view gives to the source
};

// The box of the view points, grown by the vertex tolerance. False: empty, or too near to the eye.
bool updateFaceViewBox(FaceVHLR& face);
// The same of the projected points, without keeping it. False: empty.
bool getGrownProjectedBox(FaceVHLR const& face, Outline& box);
