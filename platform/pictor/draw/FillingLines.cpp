/*
 * Turns the pattern of a filling into lines on its face. A frame in the tangent plane first
 * converts pattern lengths to surface parameters; then, for each family, the parallel lines are
 * trimmed to the face in the (u, v) plane and every trimmed piece is split into its dashes. Each
 * dash ends as a line on a plane or a polyline on a curved surface. Lines are found in (u, v), but
 * dashes are measured in model units along them.
 */
#include "pictor/draw/FillingLines.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <optional>

#include "basalt/Planar.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/brep/GFace.h"

static std::atomic<bool> s_allSurfaces = false;
bool fillPatternsOnAllSurfaces() { return s_allSurfaces; }
void setFillPatternsOnAllSurfaces(bool on) { s_allSurfaces = on; }

static bool showsPatterns(GFace const& face) {
  constexpr int CYLINDER = 2;  // kinds of surfaces have fixed numbers
  return face.isPlanar() || int(face.surfaceType()) == CYLINDER || fillPatternsOnAllSurfaces();
}

// The second derivative along dir gives the sag of a chord: over 1/n of the way it is about |bend|
// / (8 n²), which is solved here for n. A quarter turn on a cylinder of radius 1 has a bend of
// 2.47; with tessTol 0.01 that is sqrt(30.8) = 5.55, so 6 segments. The bend is taken at the start
// only, and tessTol must be above zero on curved faces.
static int getNumSegments(GFace const& face, double const uvStart[2], double const dir[2], double tessTol) {
  if (face.isPlanar()) return 1;
  double d2[2][2][3];
  face.evaluate(uvStart, nullptr, nullptr, d2, nullptr);
  XYZ const bend =
      XYZ(d2[0][0]) * (dir[0] * dir[0]) + XYZ(d2[0][1]) * (2 * dir[0] * dir[1]) + XYZ(d2[1][1]) * (dir[1] * dir[1]);
  return std::max(1, int(std::ceil(std::sqrt(bend.length() / (8 * tessTol)))));
}

void appendLineOnFace(GFace const& face, double const uvStart[2], double const uvEnd[2], double tessTol,
                      OwnerArr<GNode>& lines) {
  double dir[2];
  vecSub2d(uvEnd, uvStart, dir);
  int const count = getNumSegments(face, uvStart, dir, tessTol);
  Arr<XYZ> pnts(count + 1);
  // Both ends are included, so count segments need count + 1 points; a plane gets just the two
  // that its line needs.
  for (int i = 0; i <= count; ++i) {
    double uv[2];
    vecLinCom2d(1, uvStart, double(i) / count, dir, uv);
    face.evaluate(uv, pnts[i], nullptr, nullptr, nullptr);
  }
  if (face.isPlanar()) return lines.append(new GLine(pnts.front(), pnts.back()));
  Owner<GPolyLine> polyline(new GPolyLine);
  polyline->setCoord(pnts);
  lines.append(std::move(polyline));
}

namespace {
// Takes lengths in the plane of a filling to the parameters of its face. Planes and cylinders are flat, so what holds at
// the origin holds everywhere.
class FillingPlane {
 public:
  // Builds the frame from the pattern's placement or, when there is none, from the face's u
  // tangent. Nullopt means that no direction in the surface could be found.
  static std::optional<FillingPlane> find(GFilling const& filling, Trf const& paperToModel) {
    GFace const& face = *filling.getFace();
    FillingPlane plane;
    XYZ origin, dir, normal;
    bool const isPlaced = !filling.getFaceHatchingPlacement(origin, dir, &plane.m_scale, nullptr, plane.m_origin);
    face.evaluate(plane.m_origin, nullptr, plane.m_d1, nullptr, normal);
    if (!isPlaced) dir = plane.m_d1[0];
    // A drafting pattern follows the x axis of the paper, and the length of that axis in the model
    // becomes part of the scale: at 100 model units to one of paper, a spacing of 0.01 grows to 1.
    if (!(filling.getFlags() & (GFilling::ModelPattern | GFilling::AlignedPattern))) {
      dir = {1, 0, 0};
      paperToModel.transformVector(dir);
      plane.m_scale *= dir.length();
    }
    // Dropping the part along the normal lays the direction into the tangent plane; this relies on
    // a normal of unit length.
    plane.m_x = dir - normal * vecDot(dir, normal);
    if (plane.m_x.unit()) {
      plane.m_x = plane.m_d1[0];  // the pattern's direction is seen end-on
      if (plane.m_x.unit()) return std::nullopt;
    }
    vecCross(normal, plane.m_x, plane.m_y);
    return plane;
  }

  double getScale() const { return m_scale; }
  double const* getOrigin() const { return m_origin; }
  // The u and v tangents need be neither of unit length nor at right angles, so the components
  // come from solving a 2x2 system of their dot products. With tangents (2,0,0) and (0,1,0), the
  // vector (1,1,0) has E = 4, F = 0, G = 1 and gives uv = (0.5, 1). Parallel tangents would make
  // det zero.
  void toUV(double x, double y, double uv[2]) const {
    XYZ const vec = m_x * x + m_y * y;
    double const E = vecDot(m_d1[0], m_d1[0]), F = vecDot(m_d1[0], m_d1[1]), G = vecDot(m_d1[1], m_d1[1]);
    double const u = vecDot(vec, m_d1[0]), v = vecDot(vec, m_d1[1]), det = E * G - F * F;
    uv[0] = (G * u - F * v) / det;
    uv[1] = (E * v - F * u) / det;
  }

 private:
  double m_origin[2] = {0, 0}, m_d1[2][3], m_scale = 1;
  XYZ m_x, m_y;
};

// Draws the lines of one family.
class FamilyDrawer {
 public:
  FamilyDrawer(GFace const& face, FillingPlane const& plane, FillGrid const& grid, double tessTol,
               OwnerArr<GNode>& lines)
      : m_face(face), m_grid(grid), m_scale(plane.getScale()), m_tessTol(tessTol), m_lines(lines) {
    double const c = std::cos(grid.angle), s = std::sin(grid.angle);
    double const across = grid.spacing * m_scale, along = grid.shift * m_scale;
    plane.toUV(grid.origin[0] * m_scale, grid.origin[1] * m_scale, m_origin);
    vecAdd2d(m_origin, plane.getOrigin(), m_origin);
    // Left unscaled on purpose: m_dir stands for one model unit, so places along a line are model
    // lengths, and the scale goes into the spacing, shift and dashes instead.
    plane.toUV(c, s, m_dir);
    plane.toUV(along * c - across * s, along * s + across * c, m_next);
  }

  void draw() {
    // Lines are found by the part of the step that stands at right angles to them in (u, v).
    double step[2];
    // Takes out of m_next what runs along the line. With m_dir (1,0) and m_next (1,2), the step is
    // (0,2).
    vecLinCom2d(1, m_next, -vecDot2d(m_next, m_dir) / vecLength2dSqr(m_dir), m_dir, step);
    Arr<double[2]> ends;
    if (!trimLineSystem(m_origin, step, &m_face, &ends, false, nullptr, DOUBLE_EPS)) return;
    for (int i = 0; i + 1 < ends.size(); i += 2) {
      double fromOrigin[2], start[2];
      vecSub2d(ends[i], m_origin, fromOrigin);
      double const line = std::round(vecDot2d(fromOrigin, step) / vecLength2dSqr(step));
      vecLinCom2d(1, m_origin, line, m_next, start);
      double const a = getPlace(start, ends[i]), b = getPlace(start, ends[i + 1]);
      drawDashes(start, std::min(a, b), std::max(a, b));
    }
  }

 private:
  // In model units along the line that begins at start.
  double getPlace(double const* start, double const* uv) const {
    double d[2];
    vecSub2d(uv, start, d);
    return vecDot2d(d, m_dir) / vecLength2dSqr(m_dir);
  }

  // Even entries are drawn and odd ones are gaps, counted afresh in each period. Starting at a
  // whole period before the piece keeps the dashes in phase wherever the face cuts the line:
  // dashes 2 and 1 from 4 to 9 begin at 3 and draw 4 to 5 and 6 to 8.
  void drawDashes(double const* start, double from, double to) {
    double period = 0;
    for (double const dash : m_grid.dashes) period += std::fabs(dash) * m_scale;
    // A family without dashes is a solid line; leaving here also keeps the division below from a
    // zero period.
    if (!(period > DOUBLE_EPS)) return drawStretch(start, from, to);
    int const count = m_grid.dashes.size();
    double place = std::floor(from / period) * period;
    for (int i = 0; place < to; ++i) {
      double const end = place + std::fabs(m_grid.dashes[i % count]) * m_scale;
      if (i % count % 2 == 0) drawStretch(start, std::max(place, from), std::min(end, to));
      place = end;
    }
  }

  void drawStretch(double const* start, double from, double to) {
    // Also drops dashes that end before the piece begins, for which the clamped range runs
    // backwards.
    if (to - from <= DOUBLE_EPS) return;
    double ends[2][2];
    vecLinCom2d(1, start, from, m_dir, ends[0]);
    vecLinCom2d(1, start, to, m_dir, ends[1]);
    appendLineOnFace(m_face, ends[0], ends[1], m_tessTol, m_lines);
  }

  GFace const& m_face;
  FillGrid const& m_grid;
  double const m_scale, m_tessTol;
  OwnerArr<GNode>& m_lines;
  double m_origin[2], m_dir[2], m_next[2];  // of a line: its start, one model unit along it, to the start of the next
};
}

Err convertModelFillingToLines(GFilling const& filling, double tessTol, Trf const& paperToModel,
                               Arr<OwnerArr<GNode>>& families) {
  families.clear();
  GFace const* face = filling.getFace();
  Arr<FillGrid> const& grids = filling.getFamilies();
  if (!face || !face->getSurface() || grids.empty()) return ERR_FAILURE;
  // Sized before the surface is checked, so success always comes with one array for each family,
  // all empty where patterns don't show.
  families.resize(grids.size());
  if (!showsPatterns(*face)) return ERR_SUCCESS;
  std::optional<FillingPlane> const plane = FillingPlane::find(filling, paperToModel);
  if (!plane) return ERR_FAILURE;
  for (int i = 0; i < grids.size(); ++i) FamilyDrawer(*face, *plane, grids[i], tessTol, families[i]).draw();
  return ERR_SUCCESS;
}
