/*
 * Checks how a face judges itself and its loops. validate and debugValidate name a first problem
 * in a GeomValidationInfo; debugValidate also writes a report and compares the envelope with the
 * loops. findInvalidLoops and findInvalidEdges look for edges that cross. Each case builds a sheet
 * of its own, as the damage is not undone.
 */
#include <gtest/gtest.h>

#include <functional>

#include "basalt/diagnostics/Reports.h"
#include "surfaces/analytic/ConeSurf.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

void setSurfaceEnvelope(Face* face, UV const& low, UV const& high) {
  const_cast<Surface*>(face->getOwnSurface())->setEnvelope(Envelope(low, high));
}

TEST(FaceValidationTest, FirstProblemIsNamed) {
  struct {
    GeomValidationInfoType type;
    std::function<void(Face*)> damage;
  } const cases[] = {
      {GVI_VALID, [](Face*) {}},
      {GVI_FACE_HAS_UNSET_ENVELOPE, [](Face* f) { const_cast<Surface*>(f->getOwnSurface())->unsetEnvelope(); }},
      {GVI_FACE_ENVELOPE_IS_NOT_CURRENT, [](Face* f) { f->obsoleteEnvelope(); }},
      {GVI_FACE_HAS_NO_EDGELOOPS, [](Face* f) { f->removeAllLoops(); }},
      {GVI_EDGELOOP_POINTS_TO_WRONG_FACE, [](Face* f) { f->getFirstLoop()->m_pFace = nullptr; }},
      {GVI_EDGELOOP_HAS_NO_EDGES, [](Face* f) { f->getFirstLoop()->setNext(f->getFirstLoop()); }},
      {GVI_INCORRECT_EDGELOOP_ORIENTATION, [](Face* f) { f->flipNormal(); }},
      {GVI_FACE_ENVELOPE_IS_TOO_SMALL,
       [](Face* f) {
         // The outer loop reaches to v = 9, the envelope only to 8.
         setSurfaceEnvelope(f, {0, 0}, {9, 8});
       }},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.type);
    Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {9, 9}), makeHole({3, 3}, {6, 6})});
    Face* const face = getFace(*sheet, 0);
    c.damage(face);
    DbgReportCapture const reports;
    GeomValidationInfo info;
    bool const isValid = c.type == GVI_VALID, isEnvelope = c.type == GVI_FACE_ENVELOPE_IS_TOO_SMALL;
    EXPECT_EQ(face->debugValidate(TessEpsCntrl(), &info), isValid);
    EXPECT_EQ(info.getGeomValidationInfoType(), c.type);
    EXPECT_EQ(reports.count("Invalid topology or geometry detected"), !isValid);
    // validate leaves the fit of the envelope to debugValidate, so this one kind of damage passes
    // here.
    EXPECT_EQ(face->validate(TessEpsCntrl(), &info), isValid || isEnvelope);

    // An inactive face passes with its damage, and the info loses the problem named before.
    face->setInactive();
    EXPECT_TRUE(face->debugValidate(TessEpsCntrl(), &info));
    EXPECT_EQ(info.getGeomValidationInfoType(), GVI_VALID);
  }
}

TEST(FaceValidationTest, WideEnvelopesAreReportedOnly) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {9, 9})});
  // Half as wide again as the loop. Such an envelope costs a report, but the face stays valid.
  setSurfaceEnvelope(getFace(*sheet, 0), {0, 0}, {13.5, 9});
  DbgReportCapture const reports;
  EXPECT_TRUE(getFace(*sheet, 0)->debugValidate(TessEpsCntrl(), nullptr));
  EXPECT_EQ(reports.count("Face's envelope is larger than necessary."), 1);

  // Also where it reaches beyond the apex of a cone.
  Owner<Geometry> const slope =
      makePatch(Owner<Surface>(new ConeSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 0.5)), {0, 1}, {1, 3});
  // The patch begins at v = 1, but the envelope at -1.
  setSurfaceEnvelope(getFace(*slope, 0), {0, -1}, {1, 3});
  EXPECT_TRUE(getFace(*slope, 0)->debugValidate(TessEpsCntrl(), nullptr));
}

// Behind a good outer loop and a hole apart: a loop in the shape of an 8, and two holes that cross.
TEST(FaceValidationTest, CrossingLoopsAreFound) {
  std::vector<UV> const outer = makeRectangle({0, 0}, {50, 50}), apart = makeHole({1, 1}, {2, 2});
  std::vector<UV> const eight = {{10, 10}, {12, 13}, {12, 10}, {10, 13}};
  std::vector<UV> const hole = makeHole({20, 20}, {30, 30}), crossing = makeHole({25, 25}, {35, 35});
  // The edges are numbered on from loop to loop: 101 to 104 in the outer one, then 105 to 108, 109
  // to 112 and 113 to 116. In the last case 105 and 107 are the two strokes of the 8. The holes
  // cross there as well, but findInvalidEdges names only the first pair, while findInvalidLoops
  // lists both troubles and, of two loops that cross, the later.
  struct {
    std::vector<std::vector<UV>> loops;
    std::vector<int> invalidLoops, crossingEdges;
  } const cases[] = {
      {{outer, apart, hole}, {}, {}},
      {{outer, apart, hole, crossing}, {3}, {113, 110}},
      {{outer, eight, hole, crossing}, {1, 3}, {105, 107}},
  };
  EdgeIntersectionCheckOptions options;
  options.checkSelfIntersection = true;
  for (auto const& c : cases) {
    SCOPED_TRACE(&c - cases);
    Owner<Geometry> const sheet = makeSheet(c.loops);
    Face* const face = getFace(*sheet, 0);
    Arr<EdgeLoop const*> loops;
    face->findInvalidLoops(options, TessEpsCntrl(), &loops);
    std::vector<int> found;
    for (EdgeLoop const* loop : loops) {
      int i = 0;
      for (EdgeLoop const* other = face->getFirstLoop(); other != loop; other = other->nextLoop()) ++i;
      found.push_back(i);
    }
    EXPECT_EQ(found, c.invalidLoops);
    Arr<int> edges;
    face->findInvalidEdges(options, TessEpsCntrl(), &edges);
    EXPECT_EQ(std::vector<int>(edges.begin(), edges.end()), c.crossingEdges);
  }
}

}
