/*
 * Divides a blend through several sections into rows of side faces and records for each face its
 * curves, start points, vertex ids and neighbours. The constructor connects each section to the
 * next, which also marks the sections where a row must end, counts the faces, then has their
 * details filled in row by row. A face runs through all sections of its row. The helper becomes
 * valid only if this whole chain succeeds. The spacing of the sections is measured separately,
 * over the same connections.
 */
#include "solids/blends/MSSBConnectionHelper.h"

#include "basalt/diagnostics/Reports.h"
#include "curves/CurveSampling.h"
#include "history/GeomGeneratorUtil.h"
#include "history/HistTypes.h"
#include "solids/blends/OrderVertexPairs.h"
#include "solids/blends/ProfileLoopOpenInfo.h"

static char const A_SOURCE[] = "CreateBlend";

MSSBConnectionHelper::MSSBConnectionHelper(OwnerArr<BlendSection>* sections, Arr<crs::Set<VertexPair>>* vertexPairSets,
                                           GeomGenerator* geomGenerator)
    : m_pSections(sections), m_numSections(sections->size()), m_pGeomGenerator(geomGenerator) {
  if (m_numSections < 2 || !vertexPairSets || vertexPairSets->size() != m_numSections - 1) {
    A_WARN(5, "Invalid number of face sections");
    return;
  }
  m_isRowBreak.resize(m_numSections);
  // All spans come first: a section can be marked by the span below it or by the one above, and
  // the count needs the final marks.
  for (int i = 0; i + 1 < m_numSections; ++i)
    if (connectSections(i, (*vertexPairSets)[i])) return;
  // Only the first span of a row adds faces. With four sections and a break at section 2 alone,
  // spans 0 and 2 count and span 1 does not.
  for (int i = 0; i + 1 < m_numSections; ++i)
    if (i == 0 || m_isRowBreak[i]) m_numFaces += m_curveBlenders[i]->getNumFaces();
  m_isValid = !collectFaceDetails();
}

// Faces must end where vertices part or meet.
Err MSSBConnectionHelper::connectSections(int span, crs::Set<VertexPair> const& pairs) {
  BlendSection const *const bottom = (*m_pSections)[span], *const top = (*m_pSections)[span + 1];
  Arr<Arr<int>> ordered;
  if (extractOrderedVertexPairs(&pairs, bottom, top, &ordered))
    return A_FAIL(ERR_FAILURE, 5, "Could not order the vertex connections.");
  if (ordered.empty()) return A_FAIL(ERR_FAILURE, 5, "Unexpected Error");
  for (int b = 0; b < ordered.size(); ++b) {
    Arr<int> const& tops = ordered[b];
    // With the lists {0} and {0, 1}, the second vertex parts, which marks this section, and shares
    // top vertex 0 with the first, which marks the next one.
    if (tops.size() > 1) m_isRowBreak[span] = true;
    bool const meetsPrevious = b > 0 && tops.front() == ordered[b - 1].back();
    bool const meetsFirst = b == ordered.size() - 1 && tops.back() == ordered.front().front();
    if (meetsPrevious || meetsFirst) m_isRowBreak[span + 1] = true;
  }
  m_curveBlenders.append(new CurveBlender(bottom, top, ordered));
  return ERR_SUCCESS;
}

// --- Faces

namespace {

// Of the faces that end at a section, by the vertex at which they start there; -1: none.
using FacesByVertex = Arr<int>;

int getFaceAt(FacesByVertex const& faces, int vertex) {
  return vertex >= 0 && vertex < faces.size() ? faces[vertex] : -1;
}

FacesByVertex makeFacesByVertex(BlendSection const& section) {
  FacesByVertex faces(section.getNumLoopCurves());
  std::fill(faces.begin(), faces.end(), -1);
  return faces;
}

}

Err MSSBConnectionHelper::collectFaceDetails() {
  reserveVertexIds();
  m_faceDetails.resize(m_numFaces);
  FacesByVertex below;
  int numMade = 0;
  for (int first = 0, last = 1; last < m_numSections; ++last) {
    // With a break at section 2 of four, the rows are 0 to 2 and 2 to 3; the last section ends a
    // row in any case.
    if (last < m_numSections - 1 && !m_isRowBreak[last]) continue;
    bool isValid = false, isOpen = false;
    if (Err const err =
            ProfileLoopOpenInfo(m_pSections, first, last).checkOpenClosedConfigForProfiles(&isValid, &isOpen))
      return err;
    if (!isValid)
      return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                    "Invalid input for MSSBConnectionHelper::collectFaceDetails: both open and closed interior loops.");
    FacesByVertex above = makeFacesByVertex(*(*m_pSections)[last]);
    if (Err const err = collectRow({first, last, numMade, isOpen}, below, &above)) return err;
    numMade += m_curveBlenders[first]->getNumFaces();
    // What ended at this section lies below the next row. The first row finds the list empty and
    // gets -1 from getFaceAt.
    below = std::move(above);
    first = last;
  }
  return numMade == m_numFaces ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "Invalid face count");
}

Err MSSBConnectionHelper::collectRow(Row const& row, Arr<int> const& facesBelow, Arr<int>* facesAbove) {
  // The first span decides the number of faces: at the sections inside a row no vertex parts or
  // meets another, so the number stays the same up to its end.
  CurveBlender const& blender = *m_curveBlenders[row.firstSection];
  int const lastFace = row.firstFace + blender.getNumFaces() - 1;
  Arr<int> const &idsOnFirst = m_vertexIds[row.firstSection], &idsOnNext = m_vertexIds[row.firstSection + 1];
  CurveBlenderIterator start, end;
  start.init(&blender);
  end.init(&blender);
  // One connection ahead, so that start and end enclose a face; around closed profiles it comes
  // back to the first connection for the last face.
  end.next();
  for (int face = row.firstFace; !end.mIsDone; ++face, start.next(), end.next()) {
    if (face > lastFace) return A_FAIL(ERR_FAILURE, 5, "Invalid face index");
    Owner<MSSBFaceDetails> details(new MSSBFaceDetails);
    details->m_firstSection = row.firstSection;
    details->m_lastSection = row.lastSection;
    int lastVertex;
    if (followCurves({start.mVert1, start.mVert2}, {end.mVert1, end.mVert2}, details.get(), &lastVertex))
      return ERR_FAILURE;
    details->m_startVertexId = idsOnFirst[start.mVert1];
    details->m_startVertexIdOnNext = idsOnNext[start.mVert2];
    details->m_endVertexId = idsOnFirst[end.mVert1];
    details->m_endVertexIdOnNext = idsOnNext[end.mVert2];

    // Filed under its start vertex on the last section, where the face of the next row that starts
    // there finds it. A face that narrows to a vertex has no curve there to share.
    if (details->m_sectionCurves.back() && lastVertex < facesAbove->size()) (*facesAbove)[lastVertex] = face;
    if (start.mVert1 != end.mVert1) details->m_faceBelow = getFaceAt(facesBelow, start.mVert1);
    if (details->m_faceBelow >= 0) m_faceDetails[details->m_faceBelow]->m_faceAbove = face;
    // In a closed row of faces 4 to 6, face 4 has 6 before it and 5 after it, and face 6 leads
    // back to 4. An open row has -1 at both outer ends.
    details->m_startNeighbor = face > row.firstFace ? face - 1 : row.isOpen ? -1 : lastFace;
    details->m_endNeighbor = face < lastFace ? face + 1 : row.isOpen ? -1 : row.firstFace;
    m_faceDetails.set(face, details.release());
  }
  return ERR_SUCCESS;
}

// Collects the curves between two connections up to the last section of the face, where its start has arrived at lastVertex.
Err MSSBConnectionHelper::followCurves(VertexPair const& start, VertexPair const& end, MSSBFaceDetails* details,
                                       int* lastVertex) const {
  int const first = details->m_firstSection, last = details->m_lastSection;
  BlendSection const &firstSection = *(*m_pSections)[first], &lastSection = *(*m_pSections)[last];
  if (firstSection.getVertex(start.first(), details->m_firstStartPnt)) return ERR_FAILURE;
  details->m_sectionCurves.append(start.first() == end.first() ? nullptr : firstSection.getCurve(start.first()));
  int startVertex = start.second(), endVertex = end.second();
  for (int s = first + 1; s < last; ++s) {
    // No test for a null curve as on the outer sections: a section where connections meet ends the
    // row, so start and end stay apart here.
    details->m_sectionCurves.append((*m_pSections)[s]->getCurve(startVertex));
    for (int* vertex : {&startVertex, &endVertex})
      if (m_curveBlenders[s]->getFirstTopVertex(*vertex, vertex)) return ERR_FAILURE;
  }
  details->m_sectionCurves.append(startVertex == endVertex ? nullptr : lastSection.getCurve(startVertex));
  *lastVertex = startVertex;
  return lastSection.getVertex(startVertex, details->m_lastStartPnt) ? ERR_FAILURE : ERR_SUCCESS;
}

// Section by section, also where no face begins: new ids count up, and a cap names its faces after the smallest.
void MSSBConnectionHelper::reserveVertexIds() {
  m_vertexIds.resize(m_numSections);
  for (int s = 0; s < m_numSections; ++s)
    for (int v = 0; v < (*m_pSections)[s]->getNumVertices(); ++v) m_vertexIds[s].append(reserveVertexId(s, v));
}

int MSSBConnectionHelper::reserveVertexId(int section, int vertex) const {
  BlendSection const& profile = *(*m_pSections)[section];
  // The id is built from the curves on both sides of the vertex. In a closed profile of four
  // curves, vertex 0 follows curve 3; in an open one the index before it is -1.
  int const before = vertex == 0 && !profile.isOpen() ? profile.getNumLoopCurves() - 1 : vertex - 1;
  return reserveTag(*m_pGeomGenerator,
                    CurveHist(MSSBGivenVertex, section, profile.getCurveTag(before), profile.getCurveTag(vertex), -1));
}

// --- Distances

Err MSSBConnectionHelper::computeSectionParameters(Arr<double>* params) const {
  if (m_numSections < 2) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  params->resize(m_numSections);
  std::fill(params->begin(), params->end(), 0);
  if (m_numSections == 2) {
    params->back() = 1;
    return ERR_SUCCESS;
  }
  // Each distance is stored at the section where its span ends, then summed up and scaled:
  // distances 2 and 6 give 0, 2, 8 and finally 0, 0.25, 1.
  for (int i = 0; i + 1 < m_numSections; ++i)
    if (Err const err = computeDistance(i, &(*params)[i + 1])) return err;
  for (int i = 2; i < m_numSections; ++i) (*params)[i] += (*params)[i - 1];
  double const total = params->back();
  if (std::fabs(total) <= DOUBLE_EPS) return ERR_SINGULAR;
  for (double& param : *params) param /= total;
  return ERR_SUCCESS;
}

// From a section to the next one, on the average over their curves.
Err MSSBConnectionHelper::computeDistance(int span, double* distance) const {
  BlendSection const &bottom = *(*m_pSections)[span], &top = *(*m_pSections)[span + 1];
  double sum = 0;
  int count = 0;
  CurveBlenderIterator start, end;
  start.init(m_curveBlenders[span]);
  end.init(m_curveBlenders[span]);
  end.next();
  // Each face counts the same, however long its curves are.
  for (; !end.mIsDone; start.next(), end.next(), ++count) {
    GCurve const *bottomCurve, *topCurve;
    findCurvesBetween(bottom, top, {start.mVert1, start.mVert2}, {end.mVert1, end.mVert2}, &bottomCurve, &topCurve);
    XYZ bottomPnt, topPnt;
    double average;
    // The start points go along because either curve may be null.
    if (bottom.getVertex(start.mVert1, bottomPnt) || top.getVertex(start.mVert2, topPnt) ||
        approximateAverageDistanceBetweenCurves(bottomCurve, topCurve, bottomPnt, topPnt, average))
      return ERR_FAILURE;
    sum += average;
  }
  if (count == 0) return A_FAIL(ERR_FAILURE, 5, "Unexpected Error");
  if (sum <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Two adjacent sections are found to be coincident");
  *distance = sum / count;
  return ERR_SUCCESS;
}
