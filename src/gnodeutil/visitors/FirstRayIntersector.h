// Finds the nearest place where a ray meets what is visible in a node tree.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/nodes/GFilterTestData.h"
#include "pictor/nodes/GVisitor.h"

class DrawFilter;
class Face;
class GArray;
class GFilter;
class GInstance;
class GPick;
class GTavLink;
class Geometry;
class StyleSettings;
struct FirstRayIntersectorSharedData;

// Traverse a node at or above the bodies that are to be hit.
//
// Faces are hit anywhere but behind a clip plane. Curves are hit only with a projection direction: where the ray passes
// them within the tolerance, as seen along that direction.
//
// With an outline the walk hits nothing. It widens that box by all visible faces and curves.
class FirstRayIntersector : public GVisitor {
 public:
  // clipPlanes: pairs of a point and a normal towards the side that counts. *param holds the limit below which a hit must
  // lie, then the parameter of the nearest hit; *face is null when that is a curve, and without a hit. *trf leads from the
  // coordinates of the face to global ones; *dot is that of its normal and the unit tangent of the ray. All outputs belong
  // to the caller and last as long as the walk. A pick can't be had yet: it must be null.
  FirstRayIntersector(GCurve const* ray, GFilterTestData const& filterTestData, Arr<double[3]> const* clipPlanes,
                      DrawFilter const* drawFilter, DBView const* view, bool stopAtFirstFace,
                      double const* projectionDir, double tolerance, Face const** face, double* param,
                      Trf* trf = nullptr, GPick* pick = nullptr, Outline* outline = nullptr, double* dot = nullptr);
  FirstRayIntersector(FirstRayIntersector const&) = delete;
  void traverse(GNode const& node) const override;
  void directTraverse(GNode const& node) const override;
  ~FirstRayIntersector() override;
  DBView const* getDBView() const override;
  bool isExcluded(GNode const& node) const override;

  GFilterTestData& getGFilterTestData() const;
  // Transparent faces let the ray pass, if the settings have tables that tell which ones are.
  void enableTransparencyChecks(StyleSettings const* settings, bool enable);
  void setOvrMaterialId(ElementId id);  // of all faces
  bool isFaceTransparent(Face const& face) const;
  bool isPointClippedOut(XYZ const& pnt) const;

  void visitGArray(GArray const& array);
  void visitGeometry(Geometry const& geometry);
  void visitGCurve(GCurve const& curve);
  void visitFace(Face const& face);
  void visitGFilter(GFilter const& filter);
  void visitGInstance(GInstance const& instance);
  void visitGRep(GRep const& rep);
  void visitGTavLink(GTavLink const& link);

 protected:
  FirstRayIntersector(FirstRayIntersector const& parent, GNode const& node);

 private:
  static void visitChildNode(FirstRayIntersector const& parent, GNode const& node);
  static GVisitorActionMap const _m_actionMap;

  void addToOutline(Face const& face) const;
  void addToOutline(GCurve const& curve) const;
  void intersect(Face const& face) const;
  void intersect(GCurve const& curve) const;

  FirstRayIntersectorSharedData* m_sharedData;  // the root's
};
