// What the host draws itself, and still takes part in a printed view: images, text and the crop polygon.
#include <gtest/gtest.h>

#include "VHLR/printing/PrintedView.h"
#include "pictor/draw/GImage.h"
#include "pictor/draw/GText.h"

namespace {

using Stretches = std::vector<std::pair<double, double>>;

// The visible parts of a line, which goes along x.
Stretches getStretches(PrintedView const& view, ElementId id) {
  Stretches stretches;
  // Takes just the x of the first and last point, which is enough for a straight line along x.
  for (Rec::Entry const& line : view.getLines(id)) stretches.emplace_back(line.pnts.front()[0], line.pnts.back()[0]);
  // Makes the result independent of the order in which the host got the parts.
  std::ranges::sort(stretches);
  return stretches;
}

void expectNear(Stretches const& stretches, Stretches const& expected, std::string const& what) {
  // Ends this helper alone when the counts differ, so the loop cannot read past the end, while the
  // calling test goes on.
  ASSERT_EQ(stretches.size(), expected.size()) << what;
  for (size_t i = 0; i < expected.size(); ++i) {
    EXPECT_NEAR(stretches[i].first, expected[i].first, 1e-6) << what;
    EXPECT_NEAR(stretches[i].second, expected[i].second, 1e-6) << what;
  }
}

TEST(HiddenByMasksTest, NothingIsSeenOutsideTheCropPolygon) {
  struct {
    char const* name;
    std::vector<UV> polygon;
    Stretches visible;
    // What is left of the 100 by 100 rectangle. For the two legs that is 20 * 70 twice and 40 * 10
    // for the bar between them, 3200 in all; beyond the page it is the half from x = 50 to 100.
    double area;
  } const cases[] = {
      {"none", {}, {{5, 95}}, 10000},
      {"rectangle", {{20, -70}, {60, -70}, {60, -30}, {20, -30}}, {{20, 60}}, 1600},
      {"clockwise", {{20, -30}, {60, -30}, {60, -70}, {20, -70}}, {{20, 60}}, 1600},
      {"two legs",
       {{10, -90}, {90, -90}, {90, -20}, {70, -20}, {70, -80}, {30, -80}, {30, -20}, {10, -20}},
       {{10, 30}, {70, 90}},
       3200},
      {"beyond the page", {{50, -150}, {200, -150}, {200, 20}, {50, 20}}, {{50, 95}}, 5000},
  };
  for (auto const& c : cases) {
    PrintedView view;
    // A case without corners leaves the crop polygon empty, and then nothing is cut off.
    for (UV const& corner : c.polygon) view.m_viewports[0].cropPolygon.append(corner);
    // At height 8 the line lies above the rectangle at 5, so that just the crop polygon can
    // shorten it.
    view.addLine({5, -50, 8}, {95, -50, 8});
    view.addRectangle({0, -100}, {100, 0}, 5);
    view.print();
    // The ids follow the order of adding, so the line is 1 here, and below the lines after the
    // image are 2 and 3.
    expectNear(getStretches(view, ElementId(1)), c.visible, c.name);
    double area = 0;
    for (Rec::Entry const& entry : view.m_host.log())
      if (entry.type == Rec::REGION) area += getRegionArea(entry);
    EXPECT_NEAR(area, c.area, 1e-6) << c.name;
  }
}

TEST(HiddenByMasksTest, ImagesHideWhatIsBehindThem) {
  for (bool const isMirrored : {false, true}) {
    PrintedView view;
    Trf trf;
    // Puts the image at x = 30 and at height 5, between the two lines at 0 and 8.
    std::ranges::copy(std::array{30., -50., 5.}, trf.t);
    // Mirroring flips the x axis of the image. It reaches 10 to either side of x = 30, so it must
    // hide the same stretch from 20 to 40.
    if (isMirrored) trf.m[0][0] = -1;
    view.add(Owner<GNode>(new GImage(trf, XYZ(1, 0, 0), XYZ(0, 1, 0), /*width=*/20, /*height=*/10, /*hasData=*/true)));
    view.addLine({0, -50, 0}, {60, -50, 0});
    view.addLine({0, -50, 8}, {60, -50, 8});
    view.print();
    EXPECT_EQ(view.m_host.count(Rec::IMAGE), 1);
    expectNear(getStretches(view, ElementId(2)), {{0, 20}, {40, 60}}, "behind");
    expectNear(getStretches(view, ElementId(3)), {{0, 60}}, "in front");
  }
}

TEST(HiddenByMasksTest, AnExportHasImagesAndTextOnce) {
  PrintedView view;
  view.add(Owner<GNode>(new GImage(Trf(), XYZ(1, 0, 0), XYZ(0, 1, 0), 20, 10, /*hasData=*/true)));
  view.add(Owner<GNode>(new GText));
  // The same view is printed four times, and the counts expected are those of the latest print,
  // not a running total.
  for (bool const isExport : {false, true}) {
    view.m_context.setCanvasAlgoType(isExport ? CANVAS_ALGO_EXPORT : 0);
    for (GContextVhlrOperation const operation : {VhlrOpStore, VhlrOpRestore}) {
      view.m_context.setOperation(operation);
      view.print();
      // An export leaves images and text out of the store pass and draws them in the restore pass,
      // so that the two passes together have them once. Otherwise each pass draws them.
      int const expected = isExport && operation == VhlrOpStore ? 0 : 1;
      EXPECT_EQ(view.m_host.count(Rec::IMAGE), expected) << isExport << " " << operation;
      EXPECT_EQ(view.m_host.count(Rec::TEXT), expected) << isExport << " " << operation;
    }
  }
}

}
