// The whole patch of a face's surface as nodes for drawing, whatever its loops leave of it.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/projection/CurveProjection.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/GFilter.h"
#include "pictor/nodes/GGroup.h"
#include "pictor/nodes/TransparencyFlags.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Face";

namespace {

constexpr uint32_t CARRIED_BITS = GF_CARRIED_9 | GF_CARRIED_10;
constexpr uint32_t CARRIED_FACE_BITS = 0x30;  // of the faces' own flag word, likewise only handed on
constexpr int PATCH_RENDER_STYLE = -4000030;

// What the caller asks for in place of the face's own display settings.
struct StyleOverride {
  VisibleType m_visibleType;
  ElementId m_elementId;
  bool m_isShown, m_hasRenderStyle, m_isTwoSided, m_isTransparent;
};

void copyFlags(GNode const& from, GNode* to, uint32_t mask) {
  to->m_info.m_flags = (to->m_info.m_flags & ~mask) | (from.m_info.m_flags & mask);
}

// The (u, v) at which the edges of a box pierce a surface.
Outline2d findPiercings(Surface const* surface, double const* boxMin, double const* boxMax) {
  Outline2d piercings;
  double const* const ends[] = {boxMin, boxMax};
  Arr<double[2]> uvs;
  for (int axis = 0; axis < 3; ++axis) {
    int const j = (axis + 1) % 3, k = (axis + 2) % 3;
    for (int corner = 0; corner < 4; ++corner) {
      XYZ from(boxMin), to(boxMin);
      to[axis] = boxMax[axis];
      from[j] = to[j] = ends[corner & 1][j];
      from[k] = to[k] = ends[corner >> 1][k];
      GLine const line(from, to);
      uvs.clear();
      (void)intersectSurfWithCurve(surface, &line, /*bounded=*/true, /*normalized=*/false, &uvs, nullptr, nullptr);
      if (uvs.size() == 1) piercings.addPoint(uvs[0]);
    }
  }
  return piercings;
}

class PatchPainter {
 public:
  PatchPainter(Face const* face, Envelope const& env, Plane const* projPlane, StyleOverride const* style)
      : m_face(face), m_surface(face->getSurface()), m_env(env), m_projPlane(projPlane), m_style(style) {
    setCorners(env[0], env[1]);
  }

  // Pulls the corners in when one of them lies outside the box.
  void clip(double const* boxMin, double const* boxMax) {
    auto const isInside = [=](XYZ const& p) {
      for (int i = 0; i < 3; ++i)
        if (p[i] < boxMin[i] - DOUBLE_EPS || p[i] > boxMax[i] + DOUBLE_EPS) return false;
      return true;
    };
    if (std::all_of(m_corners, m_corners + 4, isInside)) return;
    Outline2d const piercings = findPiercings(m_surface, boxMin, boxMax);
    if (piercings.isEmpty()) return;
    UV low, high;
    for (int i = 0; i < 2; ++i) {
      low[i] = std::max(m_env[0][i], piercings.m_min[i]);
      high[i] = std::min(m_env[1][i], piercings.m_max[i]);
    }
    setCorners(low, high);
  }

  void draw(double const* viewDir, bool asLines) {
    if (auto const* const plane = surfaceCast<Plane>(m_surface))
      drawPlane(*plane, viewDir, asLines);
    else if (auto const* const cylinder = surfaceCast<CylSurf>(m_surface))
      drawCylinder(*cylinder, viewDir, asLines);
    else if (auto const* const cone = surfaceCast<ConeSurf>(m_surface))
      drawCone(*cone);
    else
      A_WARN(8, "Unexpected surface type in Face::getEnvelopeGNodes.");
  }

  // All that was drawn as one node; empty when that is nothing.
  Owner<GNode> finish() {
    if (m_nodes.empty()) return nullptr;
    Owner<GNode> node;
    if (m_nodes.size() == 1) {
      node.reset(m_nodes.take(0));
    } else {
      for (int i = 0; i < m_nodes.size(); ++i) takeDisplayBits(m_nodes[i]);
      auto* const group = new GGroup;
      node.reset(group);
      group->attachSubNodes(m_nodes);
    }
    node->setTag(m_face->getTag());
    copyFlags(*m_face, node.get(), GF_VISIBLE_TYPE | GF_SHOWN | CARRIED_BITS);
    node->setFlag(GF_CUT_MARK, true);
    node->setFlag(GF_CARRIED_27, m_face->isFlagSet(GF_CARRIED_27 | GF_CARRIED_9));
    if (m_style) {
      node->setVisibleType(m_style->m_visibleType);
      node->setGStyleId(m_style->m_elementId);
      node->setFlag(GF_SHOWN, m_style->m_isShown);
    }
    if (!m_filter) return node;
    m_filter->attachSubNode(node.release());
    return std::move(m_filter);
  }

 private:
  // Counter-clockwise in (u, v) from the low corner.
  void setCorners(UV const& low, UV const& high) {
    UV const uvs[] = {low, {high.u, low.v}, high, {low.u, high.v}};
    for (int k = 0; k < 4; ++k) m_surface->evaluate(uvs[k], m_corners[k]);
  }
  XYZ const& getCorner(int k) const { return m_corners[k & 3]; }
  GLine getSide(int k) const { return GLine(getCorner(k), getCorner(k + 1)); }

  bool isShown() const { return m_style ? m_style->m_isShown : m_face->isShown(); }
  void takeDisplayBits(GNode* node) const {
    copyFlags(*m_face, node, CARRIED_BITS);
    node->setFlag(GF_SHOWN, isShown());
  }

  // The curve itself where the projection fails.
  Owner<GNode> project(GCurve const& curve) const {
    Owner<GCurve> projected;
    if (m_projPlane) projected = projectCurveOnToPlane(&curve, *m_projPlane, /*arcsOnly=*/false);
    return projected ? std::move(projected) : Owner<GCurve>(curve.copyVirtual());
  }

  Owner<GFilter> makeFilter(int type, int comparison, double const* dir) const {
    Owner<GFilter> filter(new GFilter);
    filter->setFlag(GF_SHOWN, isShown());
    filter->addDirectionCondition(type, comparison, dir);
    return filter;
  }

  void drawPlane(Plane const& plane, double const* viewDir, bool asLines) {
    XYZ const x = plane.getXDir(), y = plane.getYDir();
    if (viewDir && vecsAreParallel(viewDir, x))
      m_nodes.append(project(getSide(vecDot(viewDir, x) >= 0 ? 3 : 1)));
    else if (viewDir && vecsAreParallel(viewDir, y))
      m_nodes.append(project(getSide(vecDot(viewDir, y) >= 0 ? 0 : 2)));
    else if (asLines)
      drawSides(plane.getNorm());
    else
      drawRectangle(plane);
  }

  // Each side shows from the half-space behind it, and all of them only when the plane is seen edge-on.
  void drawSides(XYZ const& normal) {
    for (int k = 0; k < 4; ++k) {
      XYZ dir = getCorner(k) - getCorner(k + 3);
      if (dir.unit()) {
        vecCross(normal, getCorner(k + 1) - getCorner(k), dir);
        if (dir.unit()) continue;
      }
      Owner<GFilter> filter = makeFilter(5, 6, dir);
      filter->attachSubNode(project(getSide(k)).release());
      m_nodes.append(std::move(filter));
    }
    m_filter = makeFilter(4, 0, normal);
  }

  void drawRectangle(Plane const& plane) {
    Owner<Geometry> geom(new Geometry(TessEpsCntrl()));
    auto* const face =
        new Face(/*hist=*/nullptr, plane.copy(/*copyEnvelope=*/false).release(), geom.get(), /*normalFlipped=*/false);
    takeDisplayBits(face);
    face->m_faceFlags |= m_face->m_faceFlags & CARRIED_FACE_BITS;
    if (m_style) {
      if (m_style->m_hasRenderStyle) face->setRenderStyleId(ElementId(PATCH_RENDER_STYLE));
      face->setFlag(GF_TWO_SIDED_IN_GRAPHICS, m_style->m_isTwoSided);
      face->setFlag(GF_TRANSPARENT, m_style->m_isTransparent);
    }
    EdgeLoop* const loop = face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
    for (int k = 0; k < 4; ++k) {
      auto* const edge =
          new Edge(geom.get(), /*hist=*/nullptr, face, /*face1=*/nullptr, /*flip=*/false, /*is3DArc=*/false);
      if (edge->add2EdgePnts(getCorner(k), getCorner(k + 1), /*updateEnvelopes=*/false))
        return A_WARN(8, "addEdgePnt failed; getEnvelopeGNodes needs an error return!.");
      takeDisplayBits(edge);
      loop->append(edge, /*updateEnvelopes=*/false);
    }
    face->updateEnvelope(/*updateLoops=*/true);
    auto* const group = new GGroup;
    m_nodes.append(group);
    group->attachSubNode(geom.release());
  }

  void drawCylinder(CylSurf const& cylinder, double const* viewDir, bool asLines) {
    GArc circle;
    cylinder.getBaseCircle(&circle, /*bounded=*/false);
    circle.boundCurve(m_env[0][0], m_env[1][0]);
    XYZ const axis = cylinder.getAxis();
    if (viewDir && vecsAreParallel(viewDir, axis)) return m_nodes.append(project(circle));
    m_nodes.append(circle.copyVirtual());
    m_nodes.append(project(getSide(3)));
    m_nodes.append(project(getSide(1)));
    if (asLines) m_filter = makeFilter(4, 8, axis);
  }

  void drawCone(ConeSurf const& cone) {
    for (int end : {0, 1}) {
      GArc circle;
      if (cone.getCircle(m_env[end][1], &circle)) {
        A_WARN(8, "ConeSurf::getCircle failed; getEnvelopeGNodes needs an error return!.");
      } else if (circle.getRadius() > DOUBLE_EPS) {
        circle.boundCurve(m_env[0][0], m_env[1][0]);
        m_nodes.append(project(circle));
      }
      GLine ruling;
      cone.getLine(m_env[end][0], &ruling);
      ruling.boundCurve(m_env[0][1], m_env[1][1]);
      m_nodes.append(project(ruling));
    }
  }

  Face const* const m_face;
  Surface const* const m_surface;
  Envelope const m_env;
  Plane const* const m_projPlane;
  StyleOverride const* const m_style;  // null: none
  XYZ m_corners[4];
  OwnerArr<GNode> m_nodes;
  Owner<GFilter> m_filter;  // above all the others
};

}

void Face::getEnvelopeGNodes(OwnerArr<GNode>* nodes, double const* viewDir, bool asLines, double const* boxMin,
                             double const* boxMax, bool overrideStyle, VisibleType visibleType, ElementId elementId,
                             bool shown, bool useStyle, Plane const* projPlane, bool flagA, bool flagB) const {
  Envelope env;
  if (!m_pSurf || m_pSurf->getEnvelope(&env)) return;
  StyleOverride const style{visibleType, elementId, shown, useStyle, flagA, flagB};
  PatchPainter painter(this, env, projPlane, overrideStyle ? &style : nullptr);
  if (boxMin && boxMax) painter.clip(boxMin, boxMax);
  painter.draw(viewDir, asLines);
  if (Owner<GNode> node = painter.finish()) nodes->append(std::move(node));
}
