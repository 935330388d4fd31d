// One building from end to end, as a host would make it: built, checked, changed, stored, read back and drawn.
#include <cstdio>
#include <map>
#include <stdexcept>

#include "Drawing.h"
#include "House.h"
#include "basalt/objects/Archive.h"
#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "surfaces/analytic/Plane.h"
#include "topology/geometry/FaceIter.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

static void validateAndMeasure(Part const& part) {
  GeomValidationInfo problem;
  // Comes before the measuring, which accepts closed bodies only.
  if (!part.getBody().validate(GVT_SOLID, &problem)) {
    AString message;
    (void)problem.getErrorMessage(message);
    throw std::runtime_error(part.getName() + std::string(" is no solid: ") + message.c_str());
  }
  double volume = 0;
  require(part.getBody().computeVolume(&volume, /*allowOpen=*/false), "measuring");
  std::printf("%-8s is a solid of %3d faces and %7.2f cubic feet.\n", part.getName(),
              part.getBody().getNumActiveFaces(), volume);
}

// The middles of the faces by their tags.
static std::map<int, XYZ> findFaces(Geometry const& body) {
  std::map<int, XYZ> middles;
  for (ConstActiveFaceIter face(&body); !face.isDone(); face.increment()) {
    // The middle of the box need not lie on the face. It only serves to notice that a face has
    // moved.
    Outline box;
    require(face.data()->computeBBox(body.getTessEpsCntrl(), &box), "measuring a face");
    middles[face.data()->getTag()] = (box.getMinimumPoint() + box.getMaximumPoint()) * 0.5;
  }
  return middles;
}

static void moveWindow(House& house, double position) {
  // Holds plain points and no faces, because buildWalls deletes the body they were read from.
  std::map<int, XYZ> const before = findFaces(house.getWalls().getBody());
  house.buildWalls(position);
  int numKept = 0;
  for (auto const& [tag, middle] : findFaces(house.getWalls().getBody())) {
    auto const old = before.find(tag);
    // A tag without a counterpart belongs to a face that is new, so it does not count as kept.
    if (old == before.end()) continue;
    ++numKept;
    // Only y is printed, as the window slides along the right wall. Its sill spans y from 8 to 13
    // at first and from 6 to 11 afterwards, so its middle goes from 10.5 to 8.5.
    if (vecDist(old->second, middle) > 0.01)
      std::printf("Face %d has moved from y = %g to %g.\n", tag, old->second.y, middle.y);
  }
  std::printf("%d of %zu faces of the walls have kept their tags.\n", numKept, before.size());
}

static Owner<GGroup> storeAndReadBack(GGroup const& model) {
  std::vector<uint8_t> bytes;
  require(storeObject(&model, GGroup::s_GetARunTimeClass(), &bytes), "storing");
  std::printf("The model is stored in %zu bytes.\n", bytes.size());
  void* loaded = nullptr;
  require(loadObject(bytes, GGroup::s_GetARunTimeClass(), &loaded), "reading");
  // The cast relies on the class given to loadObject above. The caller owns the result, which
  // shares nothing with the stored model.
  return Owner<GGroup>(static_cast<GGroup*>(loaded));
}

// What stands below that height.
static Owner<GGroup> cutAt(GGroup const& model, double height) {
  Owner<GGroup> lower(new GGroup);
  // The normal points down, to the side that is kept.
  Plane const plane(/*normal=*/XYZ(0, 0, -1), XYZ(0, 0, height));
  for (int i = 0; i < model.numSubNodes(); ++i) {
    auto const* const body = static_cast<Geometry*>(static_cast<GRep const*>(model.getSubNode(i))->getGeometry());
    bool isLower = false;
    GBRep* part = body->cutWithPlane(plane, CutWithPlaneOptions().setNoGeomGenerator(true), &isLower);
    // A body that lies below the plane as a whole is not cut, so it is copied. At a height of 4
    // that is the moulding, while the walls and columns are cut and the roof, which starts at 8,
    // is left out.
    if (isLower) part = body->copyAllWithoutGeomGenerator();
    if (!part) continue;
    auto* const rep = new GRep;
    rep->attachSubNode(part);
    lower->attachSubNode(rep);
  }
  return lower;
}

static void drawPlan(GGroup const& model, std::string const& path) {
  double const height = 4, scale = 200, origin[] = {1100, -8100};
  // The cut model is a temporary that lives until writeDrawing returns. Cut lines have a depth of
  // 4 * 200 = 800 dots, and the limit of 799 leaves one dot for rounding.
  writeDrawing(path, *cutAt(model, height), GView::makeParallel(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(), scale, origin), 7000,
               9800, /*thickFrom=*/height * scale - 1);
}

static void drawPerspective(GGroup const& model, std::string const& path) {
  XYZ const eye(58, -58, 18), target(13, 8, 6);
  XYZ back = eye - target, right, up;
  require(back.unit(), "looking at the house");
  // Level, so upright edges do not lean sideways at the target. The eye must not be straight above
  // it, or this vector is zero and has no direction.
  vecCross(XYZ(0, 0, 1), back, right);
  require(right.unit(), "looking at the house");
  // Needs no scaling, as both vectors have length 1 and are at right angles.
  vecCross(back, right, up);
  double const centre[] = {5000, -3000};
  // The target is about 81 feet from the eye, so the house fits well between the two distances.
  GView const view = GView::makePerspective(eye, right, up, /*f=*/17000, /*nearDist=*/10, /*farDist=*/200, centre);
  showOutlines(model, view);
  writeDrawing(path, model, view, 10000, 6000);
}

// The drawings go to the folder that is named, or to the current one.
int main(int argc, char** argv) {
  std::string const folder = argc > 1 ? argv[1] : ".";
  House house;
  for (Part const* part : house.getParts()) validateAndMeasure(*part);
  // From here on the house has the moved window, and so do both drawings.
  moveWindow(house, /*position=*/6);

  Owner<GGroup> const model = storeAndReadBack(*house.makeModel());
  // The plan comes first, from the model as it was read: the perspective leaves its outline marks
  // on the edges.
  drawPlan(*model, folder + "/plan.svg");
  drawPerspective(*model, folder + "/house.svg");
}
