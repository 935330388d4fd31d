/*
 * Keeps a triangle mesh in parallel lists, some indexed by point and some by facet, and edits them
 * together so that their lengths agree. An empty list of (u, v), edge flags or point normals means
 * that the mesh has none, so presence is read before a list is resized. m_distribution tells how
 * m_normals is indexed, and the methods that add points or facets follow it. append() builds on
 * these: it settles the normals first, then adds points, then facets with translated indices.
 * validate() checks lengths and indices.
 */
#include "pictor/nodes/brep/FacetedTopology.h"

#include <algorithm>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"

static bool isSound(void const* mesh) { return static_cast<FacetedTopology const*>(mesh)->validate() == 0; }

A_CLASS(FacetedTopology, ADDTable{8,
                                  0,
                                  {A_FIELD(FacetedTopology, m_flags), A_FIELD(FacetedTopology, m_pnts),
                                   A_FIELD(FacetedTopology, m_normals), A_FIELD(FacetedTopology, m_uvs),
                                   A_FIELD(FacetedTopology, m_facets), A_FIELD(FacetedTopology, m_edgeFlags),
                                   A_FIELD(FacetedTopology, m_distribution), A_FIELD(FacetedTopology, m_single),
                                   A_FIELD(FacetedTopology, m_refPnt), A_FIELD(FacetedTopology, m_backFacets)},
                                  {},
                                  nullptr,
                                  isSound})

template <class T, int N>
static void assign(T (&to)[N], T const* from) {
  // The size of the target sets how many values are read, so a (u, v) can be filled from a list of
  // three zeros.
  std::copy_n(from, N, to);
}

Owner<FacetedTopology> FacetedTopology::createFacetedTopology(int flags) {
  Owner<FacetedTopology> mesh(new FacetedTopology);
  mesh->m_flags = flags;
  return mesh;
}

Err FacetedTopology::upgradeFacetedTopology(Owner<FacetedTopology>& t, int flags) {
  if (!t) t.reset(new FacetedTopology);
  t->m_flags |= flags;
  // On a mesh without points the list stays empty, so hasUVs() is still false and the first point
  // put in decides.
  if (flags & FT_UVS) t->m_uvs.resize(t->numPoints());
  return ERR_SUCCESS;
}

FacetedTopology::FacetedTopology() = default;
FacetedTopology::FacetedTopology(FacetedTopology const& o) = default;
FacetedTopology& FacetedTopology::operator=(FacetedTopology const& o) = default;

void FacetedTopology::dump(ADumpContext& context) const {
  context.printf("FacetedTopology flags 0x%x points %d facets %d normals %d\n", getFlags(), numPoints(), numFacets(),
                 int(m_distribution));
}

void FacetedTopology::clear() {
  m_pnts.clear();
  m_normals.clear();
  m_uvs.clear();
  m_facets.clear();
  m_edgeFlags.clear();
  // The single normal, the reference point and the back-facet switch keep their values.
  m_distribution = AtEachPoint;
}

// The stored FT_UVS bits are masked out and derived from the list, so they can't go stale when (u,
// v) come or go.
int FacetedTopology::getFlags() const { return (m_flags & ~FT_UVS) | (hasUVs() ? FT_UVS : 0); }
int FacetedTopology::getMaxNumPoints() const { return ArrImpl::max_size(sizeof(double[3])); }

// Points

void FacetedTopology::getPoint(int i, double p[3]) const { std::copy_n(m_pnts[i], 3, p); }
void FacetedTopology::reservePoints(int more) { m_pnts.reserve(numPoints() + more); }

Err FacetedTopology::setPoint(int i, double const* p, double const* normal, bool, double const* uv) {
  if (i < 0 || !p) return ERR_BAD_ARGUMENTS;
  if (i >= getMaxNumPoints()) return ERR_FAILURE;
  // Settled before the lists grow: after the resize the mesh would no longer look empty, and the
  // first point could not decide what is kept.
  bool const isFirst = m_pnts.empty(), atPoints = m_distribution == AtEachPoint;
  bool const withUV = isFirst ? uv != nullptr : hasUVs();
  bool const withNormal = atPoints && (isFirst ? normal != nullptr : hasNormals());
  if (i >= numPoints()) {
    m_pnts.resize(i + 1);
    if (withUV) m_uvs.resize(i + 1);
    if (withNormal) m_normals.resize(i + 1);
  }
  // Zeros also replace what an existing point had: setting it again with a null normal or (u, v)
  // wipes the old one.
  double const none[3] = {0, 0, 0};
  assign(m_pnts[i], p);
  if (withUV) assign(m_uvs[i], uv ? uv : none);
  if (withNormal) assign(m_normals[i], normal ? normal : none);
  return ERR_SUCCESS;
}

int FacetedTopology::addPoint(double const* p, double const* normal, double const* uv) {
  int const i = numPoints();
  return setPoint(i, p, normal, false, uv) ? -1 : i;
}

void FacetedTopology::setPoints(Arr<double[3]> const& p, Arr<double[3]> const* normals, void*,
                                Arr<double[2]> const* uvs) {
  // The facets stay as they are, so their indices must fit the new points too. Lists of (u, v) and
  // normals are cut or padded to the number of points.
  m_pnts = p;
  m_uvs.clear();
  if (uvs && !uvs->empty()) {
    m_uvs = *uvs;
    m_uvs.resize(p.size());
  }
  if (m_distribution != AtEachPoint) return;
  m_normals.clear();
  if (normals && !normals->empty()) {
    m_normals = *normals;
    m_normals.resize(p.size());
  }
}

void FacetedTopology::getUV(int i, double uv[2]) const {
  if (hasUVs())
    std::copy_n(m_uvs[i], 2, uv);
  else
    uv[0] = uv[1] = 0;
}

void FacetedTopology::setUV(int i, double const* uv) {
  if (hasUVs()) assign(m_uvs[i], uv);
}

void FacetedTopology::getReferencePoint(double p[3]) const { std::copy_n(m_refPnt, 3, p); }
void FacetedTopology::setReferencePoint(double const* p) { assign(m_refPnt, p); }

// Normals

void FacetedTopology::setDistributionOfNormals(DistributionOfNormals d, double const* single) {
  // The old normals were indexed in another way and would be read for the wrong points or facets.
  if (d != m_distribution) m_normals.clear();
  m_distribution = d;
  if (single) assign(m_single, single);
  // With one normal a facet the list must be as long as the facets, so it is filled from the
  // triangles at once.
  if (d == OnEachFacet && m_normals.empty()) computeNormalsOfFacets();
}

void FacetedTopology::getSingleNormal(float n[3]) const { std::copy_n(m_single, 3, n); }
void FacetedTopology::getSingleNormal(double n[3]) const { std::copy_n(m_single, 3, n); }
void FacetedTopology::setSingleNormal(double const* n) { setDistributionOfNormals(OnePerFace, n); }

Arr<double[3]> FacetedTopology::getNormalsAtPoints() const {
  if (m_distribution == AtEachPoint) return m_normals;
  Arr<double[3]> normals(numPoints());
  // This is the whole answer for a single normal. With one a facet, it remains only at points that
  // no facet uses, and a point shared by several facets gets the normal of the last one.
  for (auto& normal : normals) assign(normal, m_single);
  for (int i = 0; m_distribution == OnEachFacet && i < numFacets(); ++i)
    for (int const idx : m_facets[i]) assign(normals[idx], m_normals[i]);
  return normals;
}

// One normal for all can't serve another mesh too, unless it has the same.
void FacetedTopology::makeRoomForNormalsOf(FacetedTopology const& o) {
  if (m_distribution != OnePerFace || (o.m_distribution == OnePerFace && vecAlmostEqual(m_single, o.m_single))) return;
  if (o.m_distribution == AtEachPoint && o.hasNormals()) {
    // Must come before the distribution changes, because getNormalsAtPoints() reads it to know
    // that the single normal is to be spread.
    m_normals = getNormalsAtPoints();
    m_distribution = AtEachPoint;
  } else {
    // Also taken when the other mesh has no normals: its facets then get theirs from their
    // triangles. The distribution is set directly, since setDistributionOfNormals() would replace
    // the single normal by computed ones.
    m_normals.resize(numFacets());
    for (auto& normal : m_normals) assign(normal, m_single);
    m_distribution = OnEachFacet;
  }
}

// Facets

void FacetedTopology::getFacet(int i, int idx[3]) const { std::copy_n(m_facets[i], 3, idx); }
void FacetedTopology::reserveFacets(int more, int) { m_facets.reserve(numFacets() + more); }

void FacetedTopology::getFacetPnts(int i, double p[3][3]) const {
  for (int k = 0; k < 3; ++k) getPoint(m_facets[i][k], p[k]);
}

bool FacetedTopology::getFacetNormals(int i, double n[3][3]) const {
  if (!hasNormals()) return false;
  for (int k = 0; k < 3; ++k)
    std::copy_n(m_distribution == OnePerFace    ? m_single
                : m_distribution == OnEachFacet ? m_normals[i]
                                                : m_normals[m_facets[i][k]],
                3, n[k]);
  return true;
}

bool FacetedTopology::getFacetUVs(int i, double uv[3][2]) const {
  if (!hasUVs()) return false;
  for (int k = 0; k < 3; ++k) getUV(m_facets[i][k], uv[k]);
  return true;
}

void FacetedTopology::resizeFacets(int count) {
  int const before = numFacets();
  // Read before the resize. Shrinking to no facets empties the bytes as well, and from then on the
  // mesh counts as having none.
  bool const withFlags = hasEdgeFlags();
  m_facets.resize(count);
  if (m_distribution == OnEachFacet) m_normals.resize(count);
  if (!withFlags) return;
  m_edgeFlags.resize(count);
  for (int i = before; i < count; ++i) m_edgeFlags[i] = ALL_EDGES_DRAWN;
}

// A triangle without a normal keeps zeros.
void FacetedTopology::computeNormalOfFacet(int i) {
  int const* idx = m_facets[i];
  (void)getTriangleNormal(idx[0], idx[1], idx[2], m_normals[i]);
}

void FacetedTopology::computeNormalsOfFacets() {
  m_normals.clear();
  m_normals.resize(numFacets());
  for (int i = 0; i < numFacets(); ++i) computeNormalOfFacet(i);
}

void FacetedTopology::setFacet(int i, int const* idx) {
  bool const isNew = i >= numFacets();
  if (isNew) resizeFacets(i + 1);
  assign(m_facets[i], idx);
  if (isNew && m_distribution == OnEachFacet) computeNormalOfFacet(i);
}

int FacetedTopology::addFacet(int const* idx, double const* normal, int edgeFlags) {
  int const i = numFacets();
  setFacet(i, idx);
  // Replaces the normal that setFacet() has just computed from the triangle.
  if (normal && m_distribution == OnEachFacet) assign(m_normals[i], normal);
  // Bytes are made only once an edge is to be hidden. The facet is already in the list, so
  // createEdgeFlags() covers it and the earlier ones, which stay fully drawn. With flags 5, bits 0
  // and 2 are set and the edge from corner 1 to corner 2 is hidden.
  if (edgeFlags != ALL_EDGES_DRAWN && !hasEdgeFlags()) createEdgeFlags();
  setEdgeFlags(i, edgeFlags);
  return i;
}

void FacetedTopology::setFacets(Arr<int[3]> const& f) {
  // The old bytes belong to the old facets. Only the fact that there were some is carried over,
  // and the new facets start with their edges drawn.
  bool const withFlags = hasEdgeFlags();
  m_facets = f;
  dropEdgeFlags();
  if (withFlags) createEdgeFlags();
  if (m_distribution == OnEachFacet) computeNormalsOfFacets();
}

void FacetedTopology::removeFacet(int i) {
  int const last = numFacets() - 1;
  // The last row is copied in each list that is in use before resizeFacets() cuts it off, so no
  // other facet moves.
  assign(m_facets[i], m_facets[last]);
  if (m_distribution == OnEachFacet) assign(m_normals[i], m_normals[last]);
  if (hasEdgeFlags()) m_edgeFlags[i] = m_edgeFlags[last];
  resizeFacets(last);
}

// Visibility of edges

void FacetedTopology::createEdgeFlags(int value) {
  // Without facets the list stays empty, and hasEdgeFlags() goes on saying false.
  m_edgeFlags.resize(numFacets());
  std::fill(m_edgeFlags.begin(), m_edgeFlags.end(), uint8_t(value));
}

int FacetedTopology::getEdgeFlags(int i) const { return hasEdgeFlags() ? m_edgeFlags[i] : int(ALL_EDGES_DRAWN); }

void FacetedTopology::setEdgeFlags(int i, int flags) {
  if (hasEdgeFlags()) m_edgeFlags[i] = uint8_t(flags);
}

// The whole mesh

bool FacetedTopology::getOutline(Outline* out) const {
  // A null outline is allowed and just asks whether there are points.
  if (out) {
    out->makeEmpty();
    for (auto const& pnt : m_pnts) out->addPoint(pnt);
  }
  return !m_pnts.empty();
}

void FacetedTopology::compact() {
  // First a mark for used points, then their new index. With four points and the one facet (0, 2,
  // 3), the marks 1, 0, 1, 1 become 0, 0, 1, 2 and the facet becomes (0, 1, 2). Point 1 keeps a 0
  // that no facet looks up.
  Arr<int> places(numPoints());
  for (auto const& facet : m_facets)
    for (int idx : facet) places[idx] = 1;

  bool const withNormals = m_distribution == AtEachPoint && hasNormals(), withUVs = hasUVs();
  int count = 0;
  for (int i = 0; i < numPoints(); ++i) {
    if (!places[i]) continue;
    places[i] = count;
    // Copying within the list is possible because count never exceeds i: a point is read before
    // its place is overwritten.
    assign(m_pnts[count], m_pnts[i]);
    if (withNormals) assign(m_normals[count], m_normals[i]);
    if (withUVs) assign(m_uvs[count], m_uvs[i]);
    ++count;
  }
  m_pnts.resize(count);
  if (withNormals) m_normals.resize(count);
  if (withUVs) m_uvs.resize(count);
  for (auto& facet : m_facets)
    for (int& idx : facet) idx = places[idx];
}

void FacetedTopology::append(FacetedTopology const& o, crs::Map<int, int> const* samePoints) {
  // The loops below read the other mesh while this one grows, so a mesh appended to itself is
  // copied first.
  if (&o == this) return append(FacetedTopology(o), samePoints);
  if (o.m_pnts.empty()) return;
  // An empty mesh has no normals to defend and takes over the distribution of the other.
  if (m_pnts.empty()) setDistributionOfNormals(o.m_distribution, o.m_single);
  // Has to precede the points, since setPoint() goes by the distribution when it decides whether
  // to store a normal.
  makeRoomForNormalsOf(o);

  Arr<int> places(o.numPoints());
  Arr<double[3]> const normals = o.getNormalsAtPoints();
  for (int i = 0; i < o.numPoints(); ++i) {
    auto const same = samePoints ? samePoints->find(i) : crs::Map<int, int>::const_iterator();
    if (samePoints && same != samePoints->end()) {
      // A point that is already here keeps its own normal and (u, v); those of the other mesh are
      // dropped.
      places[i] = same->second;
      continue;
    }
    places[i] = addPoint(o.m_pnts[i], normals.empty() ? nullptr : normals[i], o.hasUVs() ? o.m_uvs[i] : nullptr);
  }
  // Without reserving room: lists that grow by themselves take many small meshes in linear time.
  for (int i = 0; i < o.numFacets(); ++i) {
    int const* idx = o.m_facets[i];
    int const here[3] = {places[idx[0]], places[idx[1]], places[idx[2]]};
    // Null for point normals: they came in with the points, and if this mesh keeps one a facet,
    // setFacet() computes it.
    double const* normal = o.m_distribution == OnePerFace    ? o.m_single
                           : o.m_distribution == OnEachFacet ? o.m_normals[i]
                                                             : nullptr;
    addFacet(here, normal, o.getEdgeFlags(i));
  }
}

namespace {
// Normals go by the inverse of the linear part, transposed, and stay on their side of the surface.
class NormalTransform {
 public:
  // Holds a reference to the transform, which must outlive this object.
  explicit NormalTransform(Trf const& trf) : m_linear(trf), m_hasInverse(!trf.getInverse(&m_inverse)) {}
  void apply(double* normal) const {
    double const before[3] = {normal[0], normal[1], normal[2]};
    // Stretching x by 2 takes the normal direction (1, 1, 0) to (0.5, 1, 0), which is still
    // perpendicular to the stretched surface; the linear part itself would give (2, 1, 0). It
    // serves only where there is no inverse.
    if (m_hasInverse)
      for (int i = 0; i < 3; ++i)
        normal[i] = m_inverse.m[0][i] * before[0] + m_inverse.m[1][i] * before[1] + m_inverse.m[2][i] * before[2];
    else
      m_linear.transformVector(normal);
    (void)vecUnit(normal);
  }

 private:
  Trf const& m_linear;
  Trf m_inverse;
  bool m_hasInverse;
};
}

void FacetedTopology::transform(Trf const& trf) {
  for (auto& pnt : m_pnts) trf.transformPoint(pnt);
  trf.transformPoint(m_refPnt);
  NormalTransform const normals(trf);
  for (auto& normal : m_normals) normals.apply(normal);
  if (m_distribution == OnePerFace) normals.apply(m_single);

  if (vecVolume(trf.m[0], trf.m[1], trf.m[2]) >= 0) return;
  // A mirror reverses the sense of the corners, and the swap brings it back in line with the
  // transformed normals. Facet (a, b, c) becomes (a, c, b): the edge between a and b goes from
  // number 0 to 2, the one between b and c stays number 1. A byte 0x01 thus turns into 0x04.
  for (auto& facet : m_facets) std::swap(facet[1], facet[2]);
  // The first and the last edge have changed places, in both halves of the byte.
  for (uint8_t& flags : m_edgeFlags) flags = (flags & 0x12) | (flags & 0x09) << 2 | (flags & 0x24) >> 2;
}

int FacetedTopology::validate(int) const {
  // For lists that may be missing: either empty or of full length.
  auto fits = [](auto const& list, int size) { return list.empty() || list.size() == size; };
  auto pointsExist = [&](auto const& facet) {
    return std::all_of(facet, facet + 3, [&](int idx) { return idx >= 0 && idx < numPoints(); });
  };
  // A single normal demands an empty list, and one a facet demands exactly as many as facets. A
  // distribution outside the three values is unsound.
  bool const normalsFit = m_distribution == AtEachPoint   ? fits(m_normals, numPoints())
                          : m_distribution == OnePerFace  ? m_normals.empty()
                          : m_distribution == OnEachFacet ? m_normals.size() == numFacets()
                                                          : false;
  bool const isSound = normalsFit && fits(m_uvs, numPoints()) && fits(m_edgeFlags, numFacets()) &&
                       std::all_of(m_facets.begin(), m_facets.end(), pointsExist);
  return isSound ? 0 : 1;
}

Err FacetedTopology::getTriangleNormal(int a, int b, int c, double n[3]) const {
  return computeNormalToTriangle(m_pnts[a], m_pnts[b], m_pnts[c], n);
}
