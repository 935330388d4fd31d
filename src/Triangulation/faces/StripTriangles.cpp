#include "Triangulation/faces/StripTriangles.h"

#include <algorithm>

#include "Triangulation/faces/StripChecks.h"
#include "Triangulation/trapezoids/SeidelTriangulation.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "FaceTriangulation";

namespace {

void setUV(double (&to)[2], UV const& from) {
  to[0] = from.u;
  to[1] = from.v;
}

bool hasDuplicates(Arr<double[2]> const& contour) {
  for (int i = 0; i < contour.size(); ++i) {
    UV const gap = UV(contour[i]) - UV(contour[i > 0 ? i - 1 : contour.size() - 1]);
    if (almostEqual(gap.u, 0) && almostEqual(gap.v, 0)) return true;
  }
  return false;
}

// Triangles of a simple polygon, which number its points from 0.
bool makeUvTriangulation(Arr<double[2]> const& contour, int d, Arr<int[3]>* triangles) {
  if (dbgCheckStrips && hasDuplicates(contour)) A_WARN(8, "Contour contains duplicate points.");
  // The sides on isolines must be upright.
  auto const turn = [=](UV const& uv) { return d == 0 ? uv : UV(uv.v, -uv.u); };
  int const numPnts = contour.size();
  Arr<double[2]> pnts(numPnts + 1);  // after a placeholder
  for (int i = 0; i < numPnts; ++i) setUV(pnts[i + 1], turn(contour[i]));
  Arr<int> loopSizes;
  loopSizes.append(numPnts);
  SeidelTriangulation triangulation(/*numLoops=*/1, loopSizes, pnts, /*rotateAndPad=*/false,
                                    /*envForPerturbation=*/nullptr);
  Err const err = triangulation.makeTriangulation(*triangles, /*applyPerturbation=*/false,
                                                  /*duplicatePointsFound=*/nullptr, /*drawer=*/nullptr,
                                                  /*pNeighbors=*/nullptr, /*tester=*/nullptr,
                                                  /*refinementIncomplete=*/nullptr);
  if (err == ERR_TRIANGULATION) return false;
  if (err == ERR_FAILURE) return A_FAIL(false, 5, "System exception in triangulation code. Report as a CRASH.");
  if (triangles->size() < numPnts - 2) return false;
  triangles->resize(numPnts - 2);

  for (int(&triangle)[3] : *triangles)
    for (int& corner : triangle) --corner;
  return !dbgCheckStrips || checkUvTriangles(&contour, triangles) || A_FAIL(false, 5, "Bad triangulation.");
}

class QuadTriangulator {
 public:
  QuadTriangulator(int d, Isoline* low, Isoline* high, Arr<LoopPolygon> const& polygons, Arr<double[2]>* uvs)
      : m_d(d), m_low(*low), m_high(*high), m_polygons(polygons), m_uvs(*uvs) {}

  bool add(StripQuad const& quad, Arr<int[3]>* triangles, OwnerArr<Arr<double[2]>>* outlines) {
    m_outline.clear();
    addIsoline(m_high, quad.highFrom, quad.highTo);
    addSide(m_polygons[quad.sideLoopA], quad.sideChainA);
    addIsoline(m_low, quad.lowFrom, quad.lowTo);
    addSide(m_polygons[quad.sideLoopB], quad.sideChainB);
    if (m_outline.size() < 3) return true;  // a tip so thin that its sides end in one point of the isoline

    m_contour.resize(m_outline.size());
    for (int i = 0; i < m_outline.size(); ++i) setUV(m_contour[i], m_uvs[m_outline[i]]);
    if (triangles && !triangulate(triangles)) return false;
    if (outlines) outlines->append(new Arr<double[2]>(m_contour));
    return true;
  }

 private:
  void addIsoline(Isoline& isoline, int from, int to) {
    int const step = from <= to ? 1 : -1;
    for (int i = from; i != to + step; i += step) {
      IsolinePoint& pnt = isoline.points[i];
      if (pnt.uvIndex < 0) {
        pnt.uvIndex = m_uvs.size();
        m_uvs.append(m_d == 0 ? UV(isoline.value, pnt.coordinate) : UV(pnt.coordinate, isoline.value));
      }
      m_outline.append(pnt.uvIndex);
    }
  }

  void addSide(LoopPolygon const& polygon, Arr<int> const& chain) {
    for (int const i : chain) {
      m_outline.append(m_uvs.size());
      m_uvs.append(polygon[i].uv);
    }
  }

  bool triangulate(Arr<int[3]>* triangles) {
    if (!makeUvTriangulation(m_contour, m_d, &m_triangles)) return false;
    for (int const(&triangle)[3] : m_triangles) {
      int const corners[3] = {m_outline[triangle[0]], m_outline[triangle[1]], m_outline[triangle[2]]};
      triangles->append(corners);
    }
    return true;
  }

  int const m_d;
  Isoline &m_low, &m_high;
  Arr<LoopPolygon> const& m_polygons;
  Arr<double[2]>& m_uvs;
  // Of the quad at hand.
  Arr<int> m_outline;  // in m_uvs
  Arr<double[2]> m_contour;
  Arr<int[3]> m_triangles;
};

}

bool quadsToUvTriangles(Arr<StripQuad> const& quads, int d, Isoline* low, Isoline* high,
                        Arr<LoopPolygon> const& polygons, Arr<double[2]>* uvs, Arr<int[3]>* triangles,
                        OwnerArr<Arr<double[2]>>* outlines) {
  QuadTriangulator triangulator(d, low, high, polygons, uvs);
  return std::all_of(quads.begin(), quads.end(),
                     [&](StripQuad const& quad) { return triangulator.add(quad, triangles, outlines); });
}
