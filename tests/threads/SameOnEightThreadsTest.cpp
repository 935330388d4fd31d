// What one thread computes, eight compute as well. `make race` runs this under the thread sanitizer.
#include <gtest/gtest.h>

#include <functional>
#include <thread>

#include "MakeArr.h"
#include "VHLR/printing/PrintedView.h"
#include "basalt/Threads.h"
#include "basalt/objects/Archive.h"
#include "booleans/solid/BooleanSolids.h"
#include "booleans/solid/SampleTextSolids.h"
#include "geomops/planeCut/SampleHalf.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/edges/Edge.h"
#include "topology/faceting/FacetingAlgorithm.h"
#include "topology/geometry/FaceIter.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

using Answer = std::vector<double>;
using Work = std::function<Answer()>;

// Sets the number of pool workers for one scope and puts the former number back at its end, even
// when the scope is left by an exception. Two of them may nest, because the inner one is destroyed
// first.
struct TemporaryWorkers {
  explicit TemporaryWorkers(int n) { getThreadPoolMonitor().setNumWorkers(n); }
  ~TemporaryWorkers() { getThreadPoolMonitor().setNumWorkers(m_before); }
  // This initializer runs before the constructor's body, so it reads the number that held before
  // setNumWorkers changes it.
  int const m_before = getThreadPoolMonitor().getNumWorkers();
};

// The threads go first: they have to stand whatever is set up at its first use. Each begins with another work, and hands
// tasks to the pool.
void expectSameOnEightThreads(std::vector<Work> const& works) {
  TemporaryWorkers const fourWorkers(4);
  // Each thread writes only its own element, so the answers need no lock. The array is declared
  // before the threads and outlives them.
  std::vector<Answer> answers[8];
  std::vector<std::thread> threads;
  for (std::vector<Answer>& own : answers)
    threads.emplace_back([&own, &works, first = threads.size()] {
      // The slots are made up front so that an answer can be stored under the index of its work,
      // whatever the order of running.
      own.resize(works.size());
      for (size_t i = 0; i < works.size(); ++i) {
        // With 4 works, thread 5 starts at (5 + 0) % 4 = 1 and goes on with 2, 3 and 0. With a
        // single work all eight start on the same one.
        size_t const k = (first + i) % works.size();
        own[k] = works[k]();
      }
    });
  // Nothing reads the answers before all threads have ended.
  for (std::thread& thread : threads) thread.join();
  // The reference run comes from the calling thread alone, with one worker in the pool. Objects
  // that the works share have been used by the threads by then.
  TemporaryWorkers const oneWorker(1);
  for (size_t k = 0; k < works.size(); ++k) {
    Answer const alone = works[k]();
    // Two empty answers would be equal, so a work that recorded nothing has to fail here.
    EXPECT_FALSE(alone.empty()) << "work " << k;
    // The comparison is exact, in length, order and value, without a tolerance. A NaN in an answer
    // would fail even if both runs gave it, as it is unequal to itself.
    for (std::vector<Answer> const& own : answers) EXPECT_TRUE(own[k] == alone) << "work " << k;
  }
}

// Appends the stored form of an object, one number per byte. A missing object or a failed store
// gives -1, which no byte from 0 to 255 can be mistaken for.
template <class T>
void addStored(T const* object, Answer& answer) {
  std::vector<uint8_t> bytes;
  if (!object || storeObject(object, T::s_GetARunTimeClass(), &bytes)) return answer.push_back(-1);
  answer.insert(answer.end(), bytes.begin(), bytes.end());
}

// Facets each active face once per triangulation type. The return code goes in ahead of the
// facets, so a failure has to repeat itself as well.
void addFacets(Geometry const& body, Answer& answer) {
  for (int const type : {FA_TRAPEZOIDS, FA_DELAUNAY, FA_REFINED_DELAUNAY}) {
    FacetCntrl cntrl;
    cntrl.m_triangulationType = type;
    for (ConstActiveFaceIter face(&body); !face.isDone(); face.increment()) {
      Owner<FacetedTopology> facets = FacetedTopology::createFacetedTopology();
      answer.push_back(face.data()->facet(cntrl, facets));
      addStored(facets.get(), answer);
    }
  }
}

void addHalf(Geometry const& body, CutWithPlaneOptions const& options, Answer& answer) {
  SampleHalf const half(body, /*normal=*/{1, 2, 3}, /*origin=*/{1, 1, 0.5}, options);
  addStored(half.m_geom.get(), answer);
}

// Prints a copy, since the view takes ownership of what it is given and the body may be in use by
// other threads. The points go in by line order, so the same lines in another order count as a
// difference.
void addPrint(Geometry const& body, Answer& answer) {
  double const centre[] = {2500, -2500};
  PrintedView print(5000);
  print.m_view = GView::makeParallel(XYZ(-0.8, 0.6, 0), XYZ(-0.36, -0.48, 0.8), XYZ(), /*s=*/200, centre);
  print.add(Owner<GNode>(body.copyAllWithoutGeomGenerator()));
  print.print();
  for (Rec::Entry const& line : print.getLines(ElementId(1)))
    for (double const(&pnt)[3] : line.pnts) answer.insert(answer.end(), pnt, pnt + 3);
}

// So many that the loops of a face are sorted on the pool.
std::string describePlateWithHoles() {
  // Each round makes the text so far the first operand of a new difference, which gives 32 nested
  // ones. For x = 3 and y = 1 the box taken away is 3.2 1.2 -1 3.7 1.7 2, which passes right
  // through the plate's height of 0 to 1.
  AString plate = "box 0 0 0 8 4 1";
  for (int x = 0; x < 8; ++x)
    for (int y = 0; y < 4; ++y)
      plate = AString::format("difference %s box %d.2 %d.2 -1 %d.7 %d.7 2", plate.c_str(), x, y, x, y);
  return plate.c_str();
}

// Each call builds its solid anew from the text it captured, so the threads share no body here,
// only what the library itself keeps between calls.
TEST(SameOnEightThreadsTest, SolidsOfTheirOwn) {
  std::string const solids[] = {describePlateWithHoles(),
                                "difference union box 0 0 0 4 4 2 box 2 2 1 6 6 3 cylinder 2 2 -1 0 0 1 1 0 0 0.8 6",
                                "union cylinder 0 0 0 0 0 1 1 0 0 1.5 3 cylinder 0 -3 1.5 0 1 0 1 0 0 1 6",
                                "intersection cone 0 0 0 0 0 1 1 0 0 2 0 4 box -1 -1 -1 3 3 3"};
  std::vector<Work> works;
  for (std::string const& text : solids)
    works.push_back([text] {
      Answer answer;
      TaggedSolid const solid = makeSolid(text);
      addStored(solid.m_geom.get(), answer);
      addFacets(*solid.m_geom, answer);
      addHalf(*solid.m_geom, CutWithPlaneOptions(), answer);
      addPrint(*solid.m_geom, answer);
      return answer;
    });
  expectSameOnEightThreads(works);
}

// The first four slots exist from the start because computeVolume writes through a pointer into
// the vector. Appending earlier could move the storage under that pointer.
Answer measure(Geometry const& body) {
  Answer answer(4);
  double centroid[3];
  Outline box;
  answer[0] = body.computeVolume(&answer[1], /*allowOpen=*/false);
  answer[2] = body.computeTotalArea();
  answer[3] = body.validate(GVT_SOLID);
  answer.push_back(body.computeCentroid(centroid, /*allowOpen=*/false));
  answer.insert(answer.end(), centroid, centroid + 3);
  answer.push_back(body.computeBBoxes(&box));
  answer.insert(answer.end(), box.m_max, box.m_max + 3);
  return answer;
}

// Takes 6 values of x, from -2.1 to 2.9, and 6 of z, from -0.6 to 4.4, so 36 points. For each face
// the uv that the projection finds is what isPntWithinFace then tests.
Answer locatePoints(Geometry const& body) {
  Answer answer;
  for (double x = -2.1; x < 3; ++x)
    for (double z = -0.6; z < 5; ++z) {
      XYZ const pnt(x, 0.3, z);
      PntWithinState state = PNT_OUTSIDE;
      answer.push_back(body.isPntWithin(pnt, &state));
      answer.push_back(state);
      for (ConstActiveFaceIter face(&body); !face.isDone(); face.increment()) {
        UV uv;
        double dist = 0;
        answer.push_back(face.data()->projectPntToSurf(pnt, uv, &dist));
        answer.push_back(face.data()->isPntWithinFace(uv, 1e-6, &state));
        answer.insert(answer.end(), {uv.u, uv.v, dist, double(state)});
      }
    }
  return answer;
}

// Records the midpoint of each active edge and only the type of its converted curve, with -1 where
// no curve comes back.
Answer convertEdges(Geometry const& body) {
  Answer answer;
  Arr<Edge const*> edges;
  body.getEdges(edges, /*activeOnly=*/true);
  for (Edge const* const edge : edges) {
    XYZ middle;
    answer.push_back(edge->evalxyz(0.5, /*face=*/nullptr, middle, /*d1=*/nullptr, /*d2=*/nullptr));
    answer.insert(answer.end(), {middle.x, middle.y, middle.z});
    Owner<GCurve> const curve = edge->convertToCrv(/*face=*/nullptr, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true,
                                                   /*orientAlongEdge=*/true, /*noLineOrArcFit=*/false);
    answer.push_back(curve ? curve->curveType() : -1);
  }
  return answer;
}

// The block is the first operand and receives the result, so each call makes its own. The shared
// body is the second operand and is passed as const.
Answer subtract(Geometry const& body) {
  Answer answer;
  TaggedSolid const block = makeSolid("box -3 0 1 3 3 2");
  answer.push_back(booleanSolidsCopySecondOperand(block.m_geom.get(), &body, BtDifference, BooleanOptionsCopy(),
                                                  /*bGeom0Inverted=*/false, /*bGeom1Inverted=*/false));
  addStored(block.m_geom.get(), answer);
  return answer;
}

// Without the generator of the body, which would enter the new faces into its table.
Answer cut(Geometry const& body) {
  Answer answer;
  addHalf(body, CutWithPlaneOptions().setNoGeomGenerator(true), answer);
  return answer;
}

// Here all threads query one and the same solid. The works hold it by reference, which is enough
// because expectSameOnEightThreads joins its threads before it returns.
TEST(SameOnEightThreadsTest, QueriesOfOneSolid) {
  TaggedSolid const solid =
      makeSolid("difference union cone 0 0 0 0 0 1 1 0 0 2 1 4 box 0 0 0 3 3 1 cylinder 0 0 -1 0 0 1 1 0 0 0.5 6");
  Geometry const& body = *solid.m_geom;
  std::vector<Work> works;
  for (Answer (*const query)(Geometry const&) : {measure, locatePoints, convertEdges, subtract, cut})
    works.push_back([&body, query] { return query(body); });
  // These two append to an answer instead of returning one, so they are wrapped to fit Work. That
  // makes 7 works, and the eighth thread begins with the same one as the first.
  for (void (*const add)(Geometry const&, Answer&) : {addFacets, addPrint})
    works.push_back([&body, add] {
      Answer answer;
      add(body, answer);
      return answer;
    });
  expectSameOnEightThreads(works);
}

// Whoever is first works out what the others then use.
TEST(SameOnEightThreadsTest, ProjectionsOntoOneRuledSurface) {
  double const range[2] = {0, 5};
  XYZ const x(1, 0, 0), y(0, 1, 0);
  GEllipse const bottom(XYZ(), 5, 2, x, y, range), top(XYZ(0, 0, 3), 5, 2, x, y, range);
  RuledSurf const surface(&bottom, &top);
  // The surface is fresh and this is the only work, so all eight threads make their first
  // projection onto it at about the same time. A call to the surface before this line would take
  // that away.
  expectSameOnEightThreads({[&surface] {
    Answer answer;
    for (double t = -4; t < 5; ++t) {
      UV uv;
      answer.push_back(surface.projectPntToSurf(XYZ(t, 3, 1), uv));
      answer.insert(answer.end(), {uv.u, uv.v});
    }
    return answer;
  }});
}

TEST(SameOnEightThreadsTest, LinesThroughOneRuledSurface) {
  GHermiteSpline const bottom(makeArr({XYZ(0, 0, 0), XYZ(4, 1, 0), XYZ(8, 0, 0)}), nullptr, nullptr, false);
  GHermiteSpline const top(makeArr({XYZ(0, 0, 3), XYZ(4, 1, 3), XYZ(8, 0, 3)}), nullptr, nullptr, false);
  RuledSurf const surface(&bottom, &top);
  expectSameOnEightThreads({[&surface] {
    Answer answer;
    // Seven lines, at x = 1 to 7, run from y = -3 to 3 at height 1, between the two curves at
    // heights 0 and 3. The number of parameters may differ from line to line, and the comparison
    // covers it through the answer's length.
    for (double x = 1; x < 8; ++x) {
      GLine const line(XYZ(x, -3, 1), XYZ(x, 3, 1));
      Arr<double> params;
      answer.push_back(
          surface.intWithLine(&line, /*withinBounds=*/true, /*normalized=*/false, nullptr, &params, nullptr));
      answer.insert(answer.end(), params.begin(), params.end());
    }
    return answer;
  }});
}

}
