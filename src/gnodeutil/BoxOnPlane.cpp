#include "gnodeutil/BoxOnPlane.h"

#include <algorithm>
#include <utility>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/analytic/PlaneUtil.h"

static char const A_SOURCE[] = "MockUtils";

using Box = double const (*)[3];

// The other two axes, in ascending order.
static int getFirstOther(int axis) { return axis == 0 ? 1 : 0; }
static int getSecondOther(int axis) { return axis == 2 ? 1 : 2; }

// Vertices are numbered by three bits, x the highest; a set bit stands for the maximum.
static int getBit(int axis) { return 4 >> axis; }

static XYZ getVertex(Box box, int vertex) {
  return {box[vertex >> 2 & 1][0], box[vertex >> 1 & 1][1], box[vertex & 1][2]};
}

// The faces of the box that meet in a vertex, two bits an axis.
static int getFacesAtVertex(int vertex) {
  int faces = 0;
  for (int axis = 0; axis < 3; ++axis) faces |= (vertex & getBit(axis) ? 2 : 1) << 2 * axis;
  return faces;
}

static int findAxisAlongNormal(XYZ const& normal) {
  int axis = 2;
  while (axis >= 0 && !vecsAreParallel(normal, vecGetBasis(axis))) --axis;
  return axis;
}

static void setRectangleAcrossAxis(Box box, int axis, double height, XYZ const& normal, Arr<double[3]>& polygon) {
  int const j = getFirstOther(axis), k = getSecondOther(axis);
  XYZ corners[4];
  for (int i = 0; i < 4; ++i) {
    corners[i][axis] = height;
    corners[i][j] = box[i == 1 || i == 2][j];
    corners[i][k] = box[i >= 2][k];
  }
  int const sense = axis == 1 ? -1 : 1;  // x cross z is -y
  if (vecsAreParallel(normal, vecGetBasis(axis)) != sense) std::swap(corners[1], corners[3]);
  polygon.clear();
  for (XYZ const& corner : corners) polygon.append(corner);
}

// Where the plane cuts the sides of the box's bottom across an axis along the plane. False: a failure.
static bool cutBottom(Plane const& plane, Box box, int axis, double tol, XYZ pnts[4], int& count) {
  int const j = getFirstOther(axis), k = getSecondOther(axis);
  struct {
    int from[2], to[2], varying;
  } const sides[] = {{{1, 1}, {1, 0}, k}, {{1, 1}, {0, 1}, j}, {{0, 0}, {1, 0}, j}, {{0, 0}, {0, 1}, k}};
  count = 0;
  for (auto const& side : sides) {
    XYZ ends[2];
    ends[0][axis] = ends[1][axis] = box[0][axis];
    ends[0][j] = box[side.from[0]][j];
    ends[0][k] = box[side.from[1]][k];
    ends[1][j] = box[side.to[0]][j];
    ends[1][k] = box[side.to[1]][k];
    GLine const line(/*bounded=*/true, ends[0], ends[1], -1);
    double param = 0;
    XYZ& pnt = pnts[count];
    CompareSetResult const result =
        intersectPlaneWithLine(&plane, &line, /*bounded=*/true, /*normalized=*/true, nullptr, &param, pnt);
    if (result == CSR_DISJOINT) continue;
    if (result != CSR_POINTS) return false;
    double const nearerEnd = ends[param >= 0.5][side.varying];
    if (std::abs(pnt[side.varying] - nearerEnd) < tol) pnt[side.varying] = nearerEnd;
    ++count;
  }
  return true;
}

static void dropRepeats(XYZ const& normal, double tol, XYZ* pnts, int& count) {
  for (int i = count - 1; i > 0; --i) {
    for (int other = i - 1; other >= 0; --other) {
      XYZ const between = pnts[i] - pnts[other];
      if (between.length() >= tol && vecsAreOrthogonal(between, normal)) continue;
      pnts[i] = pnts[--count];
      break;
    }
  }
}

static Err cutAlongAxis(Plane const& plane, Box box, int axis, double tol, Arr<double[3]>& polygon) {
  XYZ const normal = plane.getNorm();
  XYZ pnts[4];
  int count;
  if (!cutBottom(plane, box, axis, tol, pnts, count)) return A_FAIL(ERR_FAILURE, 8, "Unexpected. Failing");
  dropRepeats(normal, tol, pnts, count);
  if (count > 2) return A_FAIL(ERR_FAILURE, 8, "Error in logic. Failing");
  if (count == 0) return ERR_SUCCESS;

  for (int i = 0; i < count; ++i) {  // the top, backwards
    XYZ& above = pnts[2 * count - 1 - i];
    above = pnts[i];
    above[axis] = box[1][axis];
  }
  if (count == 2) {
    XYZ turn;
    vecCross(pnts[1] - pnts[0], pnts[3] - pnts[0], turn);
    int const sense = vecsAreParallel(turn, normal);
    if (!sense) return A_FAIL(ERR_FAILURE, 8, "Error in logic. Failing");
    if (sense < 0) std::swap(pnts[1], pnts[3]);
  }
  for (int i = 0; i < 2 * count; ++i) polygon.append(pnts[i]);
  return ERR_SUCCESS;
}

namespace {

// The corners of a section that runs along no axis, in any order. Neighbours lie on a common face of the box.
class SlantedSection {
 public:
  SlantedSection(Plane const& plane, Box box) : m_plane(plane), m_box(box) {}

  Err findCorners() {
    if (Err const err = findVerticesOnPlane()) return err;
    return cutEdges();
  }

  int size() const { return m_size; }

  // False when the corners don't make a ring.
  bool chain(XYZ ring[6]) {
    Corner const first = m_corners[m_size - 1];
    Corner current = first;
    int const count = m_size--;
    ring[0] = first.pnt;
    for (int i = 1; i < count; ++i) {
      int next = m_size - 1;
      while (next >= 0 && !(m_corners[next].faces & current.faces)) --next;
      if (next < 0) return A_FAIL(false, 8, "Error in logiv");
      current = m_corners[next];
      m_corners[next] = m_corners[--m_size];
      ring[i] = current.pnt;
    }
    return current.faces & first.faces ? true : A_FAIL(false, 8, "Error in logic");
  }

  void copyTo(XYZ ring[6]) const {
    for (int i = 0; i < m_size; ++i) ring[i] = m_corners[i].pnt;
  }

 private:
  struct Corner {
    XYZ pnt;
    int faces;
  };

  bool isTaken(int vertex) const { return m_takenVertices >> vertex & 1; }

  Err findVerticesOnPlane() {
    for (int vertex = 7; vertex >= 0 && m_size < 3; --vertex) {
      if (isTaken(vertex ^ 1) || isTaken(vertex ^ 2) || isTaken(vertex ^ 4)) continue;
      double uv[2], dist;
      if (m_plane.projectPntToSurf(getVertex(m_box, vertex), uv, &dist))
        return A_FAIL(ERR_FAILURE, 8, "Did not manage to project a point. Failing");
      if (!(dist < DOUBLE_EPS)) continue;
      Corner& corner = m_corners[m_size++];
      m_plane.evaluate(uv, corner.pnt);
      corner.faces = getFacesAtVertex(vertex);
      m_takenVertices |= 1 << vertex;
    }
    return ERR_SUCCESS;
  }

  Err cutEdges() {
    for (int axis = 2; axis >= 0; --axis) {
      for (int side = 3; side >= 0 && m_size < 6; --side) {
        int const low = (side & 2 ? getBit(getFirstOther(axis)) : 0) | (side & 1 ? getBit(getSecondOther(axis)) : 0);
        int const high = low | getBit(axis);
        if (isTaken(low) || isTaken(high)) continue;
        GLine const edge(/*bounded=*/true, getVertex(m_box, low), getVertex(m_box, high), -1);
        XYZ pnt;
        CompareSetResult const result =
            intersectPlaneWithLine(&m_plane, &edge, /*bounded=*/true, /*normalized=*/false, nullptr, nullptr, pnt);
        if (result == CSR_DISJOINT) continue;
        if (result != CSR_POINTS) return A_FAIL(ERR_FAILURE, 8, "Unexpected. Failing");
        m_corners[m_size++] = {pnt, getFacesAtVertex(low) & getFacesAtVertex(high)};
      }
    }
    return ERR_SUCCESS;
  }

  Plane const& m_plane;
  Box const m_box;
  Corner m_corners[6];
  int m_size = 0, m_takenVertices = 0;
};

}

static Err cutSlanted(Plane const& plane, Box box, Arr<double[3]>& polygon) {
  SlantedSection section(plane, box);
  if (Err const err = section.findCorners()) return err;
  int const count = section.size();
  if (count == 0) return A_FAIL(ERR_FAILURE, 8, "Surprisingly - no intersection case should be caught much earlier");
  if (count == 2)
    return A_FAIL(ERR_FAILURE, 8, "Surprisingly - plane going through box's edge case should be caught much earlier");
  XYZ ring[6];
  if (count <= 3)
    section.copyTo(ring);
  else if (!section.chain(ring))
    return ERR_FAILURE;

  if (count > 1) {
    XYZ turn;
    vecCross(ring[2] - ring[1], ring[0] - ring[1], turn);
    int const sense = vecsAreParallel(turn, plane.getNorm());
    if (!sense) return A_FAIL(ERR_FAILURE, 8, "Error in logic");
    if (sense < 0) std::reverse(ring, ring + count);
  }
  for (int i = 0; i < count; ++i) polygon.append(ring[i]);
  return ERR_SUCCESS;
}

Err mockFindPlaneBoxIntersection(Plane const* plane, double const (*box)[3], Arr<double[3]>& polygon, double tol) {
  polygon.clear();
  bool isBad = !plane || !box || tol < DOUBLE_EPS;
  for (int axis = 0; axis < 3 && !isBad; ++axis) isBad = box[1][axis] - box[0][axis] < DOUBLE_EPS;
  if (isBad) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");

  XYZ const normal = plane->getNorm();
  if (int const axis = findAxisAlongNormal(normal); axis >= 0) {
    double const height = plane->getOrigin()[axis];
    if (box[0][axis] - tol > height || height > box[1][axis] + tol) return ERR_SUCCESS;
    setRectangleAcrossAxis(box, axis, std::clamp(height, box[0][axis], box[1][axis]), normal, polygon);
    return ERR_SUCCESS;
  }
  if (!planeIntersectsBox(*plane, box)) return ERR_SUCCESS;
  for (int axis = 2; axis >= 0; --axis)
    if (vecsAreOrthogonal(normal, vecGetBasis(axis))) return cutAlongAxis(*plane, box, axis, tol, polygon);
  return cutSlanted(*plane, box, polygon);
}

// The corners of the shadow, in order, seen from the lowest vertex and the next one above the plane.
static int findOutline(int lowest, int second, bool sameDepth, int ring[6]) {
  if (!sameDepth) {
    int const x = getBit(0), y = getBit(1), z = getBit(2);
    int const flips[] = {x, x | y, y, y | z, z, x | z};
    for (int i = 0; i < 6; ++i) ring[i] = lowest ^ flips[i];
    return 6;
  }
  int along = 0;
  while (!((lowest ^ second) & getBit(along))) ++along;
  int const bit = getBit(along), e = getBit(getFirstOther(along)), f = getBit(getSecondOther(along));
  ring[0] = (lowest ^ e) & ~bit;
  ring[1] = (lowest ^ e) | bit;
  ring[2] = (lowest ^ f) | bit;
  ring[3] = (lowest ^ f) & ~bit;
  return 4;
}

Err projectBoxToPlane(Plane const* plane, double (*box)[3], Arr<double[3]>& outline) {
  if (!plane || !box) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  XYZ const normal = plane->getNorm();
  if (int const axis = findAxisAlongNormal(normal); axis >= 0) {
    setRectangleAcrossAxis(box, axis, plane->getOrigin()[axis], normal, outline);
    return ERR_SUCCESS;
  }

  XYZ projected[8];
  int lowest = 0, second = 0;
  double lowestDepth = 1e30, secondDepth = 5e29;
  for (int vertex = 7; vertex >= 0; --vertex) {
    XYZ const pnt = getVertex(box, vertex);
    double uv[2], depth;
    if (plane->projectPntToSurf(pnt, uv, &depth)) return A_FAIL(ERR_FAILURE, 8, "Completely unexpected");
    plane->evaluate(uv, projected[vertex]);
    if (vecDot(pnt - projected[vertex], normal) < 0) depth = -depth;
    if (depth < lowestDepth) {
      second = std::exchange(lowest, vertex);
      secondDepth = std::exchange(lowestDepth, depth);
    } else if (depth < secondDepth) {
      second = vertex;
      secondDepth = depth;
    }
  }

  int ring[6];
  int const count = findOutline(lowest, second, secondDepth - lowestDepth < DOUBLE_EPS, ring);
  outline.clear();
  for (int i = 0; i < count; ++i) outline.append(projected[ring[i]]);
  XYZ turn;
  vecCross(projected[ring[0]] - projected[ring[2]], projected[ring[1]] - projected[ring[3]], turn);
  int const sense = vecsAreParallel(turn, normal);
  if (!sense) return A_FAIL(ERR_FAILURE, 8, "Completely unexpected");
  if (sense > 0) return ERR_SUCCESS;
  if (count == 4)
    std::swap(ring[1], ring[3]);
  else
    std::reverse(ring, ring + count);
  for (int i = 0; i < count; ++i) std::copy_n(&projected[ring[i]].x, 3, outline[i]);
  return ERR_SUCCESS;
}
