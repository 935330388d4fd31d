/*
 * Builds the target faces and small queries that the sewing tests share. Flat targets go through
 * makePolyhedron with one loop for each face, while the vault is extruded from an arc.
 */
#include "geomops/sewing/SampleSewing.h"

#include "pictor/curves/analytic/GArc.h"

Owner<Geometry> makeTargets(std::vector<XYZ> const& corners, std::vector<std::vector<int>> const& faces) {
  std::vector<CornerLoops> loops;
  for (std::vector<int> const& face : faces) loops.push_back({face});
  return makePolyhedron(corners, loops);
}

Owner<Geometry> makeHighSquare(UV const& low, UV const& high) {
  return makeTargets({{low.u, low.v, 3}, {high.u, low.v, 3}, {high.u, high.v, 3}, {low.u, high.v, 3}}, {{0, 1, 2, 3}});
}

Owner<Geometry> makeRoof() {
  // Both slopes name the corners 1 and 4, in opposite order, so they have the ridge as a common
  // edge.
  return makeTargets({{-1, -1, 1}, {1, -1, 3}, {3, -1, 1}, {3, 3, 1}, {1, 3, 3}, {-1, 3, 1}},
                     {{0, 1, 4, 5}, {1, 2, 3, 4}});
}

Owner<Geometry> makeVault() {
  Owner<Geometry> vault(new Geometry(TessEpsCntrl()));
  double const range[] = {0, PI};
  GArc const arc(XYZ(1, -1, 1), 2, XYZ(1, 0, 0), XYZ(0, 0, 1), range);
  vault->addExtrudedFace(&arc, XYZ(0, 4, 0), /*hist=*/nullptr, /*edgeKey=*/-1, /*twoSided=*/false);
  return vault;
}

Arr<Face const*> getAllFaces(Geometry const& geom) {
  Arr<Face const*> faces;
  // Takes the faces by index and doesn't ask whether they are active.
  for (int i = 0; i < geom.m_faces.size(); ++i) faces.append(getFace(geom, i));
  return faces;
}

int BodyToSew::getNumActiveEdges() const {
  Arr<Edge const*> edges;
  // The cast selects the const getEdges, which fills an array of const edges.
  static_cast<Geometry const&>(*m_geom).getEdges(edges, /*activeOnly=*/true);
  return edges.size();
}
