// Finds the face that a ray meets last.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "gnodeutil/visitors/RayIntersectorOptions.h"
#include "pictor/draw/Picks.h"
#include "pictor/nodes/GFilterTestData.h"
#include "pictor/nodes/GVisitor.h"

class Face;
class GArray;
class GFilter;
class GInstance;
class GTavLink;
class Geometry;
class StyleSettings;
struct RayIntersectorSharedData;

// The hit with the greatest parameter so far.
class RayIntersectorResults {
 public:
  RayIntersectorResults() { m_faceToGlobalTrf.setToZero(); }

  Trf const& faceToGlobalTrf() const { return m_faceToGlobalTrf; }
  GPick const& gPick() const { return m_gPick; }  // the nodes down to the face, and the place on it
  double param() const { return m_param; }
  Face const* face() const { return m_face; }                     // null: none yet
  bool underlayReflected() const { return m_underlayReflected; }  // the ray ran the other way

 private:
  friend class RayIntersector;
  void reset(double param);  // only a hit that lies further on stays

  Trf m_faceToGlobalTrf;
  GPick m_gPick;
  double m_param = -UNSET_DOUBLE;
  Face const* m_face = nullptr;
  bool m_underlayReflected = false;
};

// Traverse a node at or above the bodies that are to be hit. The ray has no ends. Without results the first hit ends the
// walk. A face counts when the ray leaves through it; one with two sides always.
class RayIntersector : public GVisitor {
 public:
  // clipPlanes: pairs of a point and a normal towards the side that counts. Nothing is owned.
  RayIntersector(XYZ const& pnt1, XYZ const& pnt2, GFilterTestData const& filterTestData,
                 Arr<double[3]> const* clipPlanes, DrawFilter const* drawFilter, DBView const* view,
                 RayIntersectorOptions const& options);
  RayIntersector(RayIntersector const&) = delete;
  void traverse(GNode const& node) const override;
  void directTraverse(GNode const& node) const override;
  ~RayIntersector() override;
  DBView const* getDBView() const override;  // inside a linked model: that of the link
  bool isExcluded(GNode const& node) const override;

  GFilterTestData& getGFilterTestData() const;
  bool hit() const;
  double minParam() const;  // only hits above it count from now on
  void outputResults(RayIntersectorResults* results);
  // Transparent faces let the ray pass, if the settings have tables that tell which ones are. Null: those given before.
  void skipTransparentFaces(StyleSettings const* settings);
  void setOvrMaterialId(ElementId id);  // of all faces
  bool isFaceTransparent(Face const& face) const;
  bool isPointClippedOut(XYZ const& pnt) const;
  void setReflectUnderlay(bool reflect);  // turns the ray round

  void visitGArray(GArray const& array);
  void visitGeometry(Geometry const& geometry);
  void visitFace(Face const& face);
  void visitGFilter(GFilter const& filter);
  void visitGInstance(GInstance const& instance);
  void visitGRep(GRep const& rep);
  void visitGTavLink(GTavLink const& link);

 protected:
  RayIntersector(RayIntersector const& parent, GNode const& node);
  virtual void traverseGTavLink(GTavLink const& link);

  RayIntersectorOptions const& options() const;
  RayIntersectorResults* results() { return std::as_const(*this).results(); }
  RayIntersectorResults* results() const;
  void results(RayIntersectorResults* results);  // as they are
  int getGTavLinkNesting() const;                // how many linked models the walk is in
  RayIntersectorSharedData& sharedData() const { return *m_sharedData; }

 private:
  static void visitChildNode(RayIntersector const& parent, GNode const& node);
  static GVisitorActionMap const _m_actionMap;

  bool isIgnored(Face const& face) const;
  void record(Face const& face, double const* uv, XYZ const& pnt, double param);
  // False: the ray misses the box. Else the parameter at which it leaves the box.
  bool intersectBox(Outline const& box, double* param) const;

  RayIntersectorSharedData* m_sharedData;  // the root's
  bool m_isOnPick = false;
};
