// Painting and tracing must grow little faster than the number of faces while as many lie over one another.
#include <benchmark/benchmark.h>

#include <cmath>

#include "VHLR/bsp/GBspTreeVhlr.h"
#include "VHLR/printing/GOutputVhlr.h"
#include "VHLR/printing/TracingPumps.h"
#include "pictor/draw/DrawTypes.h"

namespace {

// Side of the square page that the tree covers. The spacing of the lattice is derived from it, so
// that the boxes stay on the page however many there are.
constexpr double PAGE_SIZE = 2000;
// Fixed while the lattice grows sideways, so that the number of faces over one spot of the page
// stays about the same.
constexpr int NUM_FLOORS = 3;

// Counts the polygons that are painted. It owns what addLine and addPolygon hand it, so both must
// delete their argument.
class Counter : public GOutputVhlr {
 public:
  int64_t m_numPolygons = 0;

  void preDrawViewportPass(SiftLayer) override {}
  void postDrawViewportPass(SiftLayer) override {}
  void preDrawViewport(SiftLayer, bool, bool, bool) override {}
  void postDrawViewport() override {}
  void addLine(GLineVhlr* line) override { delete line; }
  void flushLines(OwnerArr<GLineVhlr>&) override {}
  void addPolygon(GPolygonVhlr* polygon) override {
    ++m_numPolygons;
    delete polygon;
  }
  void flushPolygons(ElementId) override {}
  uint32_t getBkColor() const override { return 0xFFFFFF; }
};

// The Owner argument frees each line when push returns, so only the count is kept.
struct LineCounter : PumpTracing {
  int64_t m_numLines = 0;
  void push(Owner<GLineVhlr>) override { ++m_numLines; }
};

// A lattice of boxes seen obliquely from above: of each, the three faces that can be seen, with their edges.
class Lattice {
 public:
  OwnerArr<GQuadVhlr> m_faces;
  Owner<GQuadVhlr> m_background;
  OwnerArr<GLineVhlr> m_lines;

  explicit Lattice(int numFaces) {
    // Each box gives three faces, so there are 9 * side * side in all. For 1000 faces the root of
    // 111.1 is cut to 10, which makes 300 boxes with 900 faces. The max keeps at least one column
    // for tiny requests.
    int const side = std::max(1, int(std::sqrt(numFaces / 3.0 / NUM_FLOORS)));
    // Makes the lattice 800 wide and deep for any side. On the page x then stays below 0.9 * 800 +
    // 0.6 * 800 + 10 = 1210.
    double const step = PAGE_SIZE / (2.5 * side);
    RefPtr<GViewportAttrVhlr> const viewport(new GViewportAttrVhlr);
    for (int i = 0; i < side * side * NUM_FLOORS; ++i) {
      RefPtr<GElementAttrVhlr> const element(new GElementAttrVhlr(viewport.get(), nullptr, SiftModelDefault));
      // Splits i into column, row and floor: with side = 3, box 25 stands in column 1, row 2,
      // floor 2. Boxes fill 0.7 of a step, so neighbours never touch.
      addBox(XYZ(i % side, i / side % side, i / side / side) * step, 0.7 * step, element.get(), i);
    }
    RefPtr<GElementAttrVhlr> const element(new GElementAttrVhlr(viewport.get(), nullptr, SiftNone));
    RefPtr<GPolymeshAttrVhlr> const attr(new GPolymeshAttrVhlr(element.get()));
    attr->m_color = 0xFFFFFF;
    // Lies behind all boxes: their depth after toPage goes no lower than -0.7 * 800 = -560.
    XYZ const corners[4] = {{0, 0, -1e4}, {1, 0, -1e4}, {1, 1, -1e4}, {0, 1, -1e4}};
    m_background.reset(new GQuadVhlr(corners, nullptr, XYZ(0, 0, 1), attr.get()));
  }

 private:
  static XYZ toPage(XYZ const& p) {
    // An affine map, so flat faces stay flat and parallel edges stay parallel. The third
    // coordinate is the depth, and larger values are nearer to the viewer.
    return {0.9 * p.x + 0.6 * p.y + 10, 0.7 * p.y - 0.3 * p.x + 0.6 * p.z + 300, 0.8 * p.z - 0.5 * p.y - 0.2 * p.x};
  }

  void addBox(XYZ const& low, double size, GElementAttrVhlr* element, int number) {
    XYZ const top = low + XYZ(0, 0, size);
    XYZ const x(size, 0, 0), y(0, size, 0), z(0, 0, size);
    // The top, the side at low y and the side at high x. Their corners run counter-clockwise on
    // the page, so that the normals computed below have a positive z. For the top, the edges (0.9,
    // -0.3) and (1.5, 0.4) give 0.9 * 0.4 + 0.3 * 1.5 = 0.81, times size squared. Another corner
    // order would turn the normal away from the viewer.
    XYZ const faces[3][4] = {{top, top + x, top + x + y, top + y},
                             {low, low + x, low + x + z, low + z},
                             {low + x, low + x + y, low + x + y + z, low + x + z}};
    for (auto const& corners : faces) {
      RefPtr<GPolymeshAttrVhlr> const attr(new GPolymeshAttrVhlr(element));
      RefPtr<GLineAttrVhlr> const lineAttr(new GLineAttrVhlr(element));
      attr->m_color = 0x808080;
      attr->m_entityNumber = lineAttr->m_entityNumber = number;
      XYZ onPage[4], normal;
      std::transform(corners, corners + 4, onPage, toPage);
      vecCross(onPage[1] - onPage[0], onPage[2] - onPage[0], normal);
      m_faces.append(new GQuadVhlr(onPage, nullptr, normal, attr.get()));
      // Each face brings all four of its edges, so an edge between two visible faces of a box is
      // there twice: 12 lines a box.
      for (int k = 0; k < 4; ++k) m_lines.append(new GLineVhlr(lineAttr.get(), onPage[k], onPage[(k + 1) % 4], 0, 1));
    }
  }
};

void run(benchmark::State& state, bool paintObjects, bool trace) {
  Lattice const lattice(static_cast<int>(state.range(0)));
  Counter output;
  LineCounter pump;
  for (auto _ : state) {
    // Reset in each pass, so that the counters report one pass and not the sum over all
    // iterations.
    output.m_numPolygons = pump.m_numLines = 0;
    GBspTreeVhlr tree(&output, Outline(XYZ(), XYZ(PAGE_SIZE, PAGE_SIZE, 0)), paintObjects);
    for (int i = 0; i < lattice.m_faces.size(); ++i) tree.insert(lattice.m_faces[i]);
    tree.sortAndPaint(*lattice.m_background);
    for (int i = 0; trace && i < lattice.m_lines.size(); ++i) tree.traceLine(pump, *lattice.m_lines[i]);
  }
  state.counters["polygons"] = double(output.m_numPolygons);
  state.counters["lines"] = double(pump.m_numLines);
  // This is the number of faces asked for; the lattice holds somewhat fewer, such as 900 for 1000.
  state.SetComplexityN(state.range(0));
}

BENCHMARK_CAPTURE(run, cells, false, false)->RangeMultiplier(10)->Range(100, 100000)->Complexity();
BENCHMARK_CAPTURE(run, objects, true, false)->RangeMultiplier(10)->Range(100, 100000)->Complexity();
BENCHMARK_CAPTURE(run, cellsAndLines, false, true)->RangeMultiplier(10)->Range(100, 100000)->Complexity();

}
