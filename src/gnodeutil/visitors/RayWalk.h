// What visitors that follow a ray through a node tree have in common.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "basalt/geometry/TrfParam.h"
#include "gnodeutil/visitors/FaceTransparency.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/GFilterTestData.h"

class DrawFilter;

// The state of a walk. The ray, the view data and what else has a place in space are those of the instance that is being
// walked; parameters that leave the walk are those of the ray as it was given.
struct RayWalk {
  static constexpr int PASSED_OBJECT_TYPE = 2;  // representations of this type are not met

  Owner<GCurve> m_ray;
  TrfParam m_paramToGlobal;
  GFilterTestData m_filterTestData;
  Arr<double[3]> const*
      m_clipPlanes;                // pairs of a point and a normal towards the side that counts, in global coordinates
  DrawFilter const* m_drawFilter;  // null: all nodes are drawn
  DBView const* m_view;
  FaceTransparency m_transparency;
  bool m_checkTransparency = false;
  TessEpsCntrl const* m_tessEpsCntrl = nullptr;  // of the body that is being walked
  Trf m_faceToGlobalTrf;
  Arr<double[2]> m_uvs;  // where the ray meets a face
  Arr<double> m_params;

  bool isNodeExcluded(GNode const& node, DBView const* view) const;  // by its visibility or the draw filter
  bool isPointClippedOut(XYZ const& pnt) const;
};

// Enters the coordinates of an instance and leaves them at the end of the scope.
class RayTrfScope {
 public:
  explicit RayTrfScope(RayWalk& walk);
  RayTrfScope(RayTrfScope const&) = delete;
  ~RayTrfScope();

  // Goes on into a place within the present one. False: the ray has no counterpart there, and nothing changes. The inverse
  // is the identity when nothing had to change.
  bool applyTrf(Trf const& trf, Trf* inverse = nullptr);

 private:
  RayWalk& m_walk;
  Owner<GCurve> m_ray;  // the former one, once there is another
  TrfParam const m_paramToGlobal;
  Trf const m_faceToGlobalTrf;
  GFilterTestData const m_filterTestData;
};
