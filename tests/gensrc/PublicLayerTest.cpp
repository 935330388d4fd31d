// The module's frame: loading, and what every public call does around its implementation.
#include <gtest/gtest.h>

#include <algorithm>

#include "Triangulation/quads/TriOrQuadFacet.h"
#include "basalt/Threads.h"
#include "basalt/diagnostics/ImplementationId.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/VerifyFieldProperties.h"
#include "curves/loops/CurveLoop.h"
#include "gensrc/PublicCall.h"
#include "gensrc/PublicEnums.h"
#include "intersection/faceSurface/FaceAPIUtils.h"
#include "solids/blends/VertexPair.h"
#include "solids/tessellation/SolidOrShellTessellationControls.h"
#include "solids/tessellation/TriangulatedSolidOrShell.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"

// Checks how the module is loaded and what surrounds the implementation of a public call. The
// first tests call the module's entry points, collect class layouts through an event, and compare
// enum names and surface properties with what went in. Sample then imitates a public function: it
// checks its argument, and runs its implementation through PublicCall, which decides what becomes
// of an exception. The last tests pin the file, argument name and message that failed checks
// report.
extern "C" int DllMain(void* module, unsigned reason, void* reserved);
extern "C" void InitMorfbaseDLL();

namespace {

TEST(ModuleTest, HostLoadsAndRegistersIt) {
  EXPECT_EQ(DllMain(nullptr, 1, nullptr), 1);
  InitMorfbaseDLL();
  EXPECT_TRUE(DllStatics::isLinked("Morfbase"));
}

TEST(ModuleTest, LayoutsOfPublicClassesAreVerified) {
  // Has to exist before the event is raised, so that reports made while the handlers run are
  // captured.
  DbgReportCapture reports;
  VerifyFieldProperties event;
  // The handlers fill the event itself, which is why the same object is read afterwards.
  VerifyFieldProperties::getDispatcherStatic().raise(event);
  for (ARuntimeClass const* cls :
       {CurveLoop::s_GetARunTimeClass(), Plane::s_GetARunTimeClass(), Surface::s_GetARunTimeClass(),
        TriOrQuadFacet::s_GetARunTimeClass(), VertexPair::s_GetARunTimeClass(), XYZ::s_GetARunTimeClass()}) {
    auto const& layouts = event.getLayouts();
    // Exactly one entry: 0 would mean the class was not registered, 2 that it was registered
    // twice.
    EXPECT_EQ(std::ranges::count(layouts, cls, &VerifyFieldProperties::TavroClass::cls), 1) << cls->getName();
    EXPECT_EQ(reports.count((std::string("Layout of ") + cls->getName()).c_str()), 0);
  }
}

TEST(PublicEnumsTest, NamesTellValidValues) {
  EXPECT_STREQ(Enum::getNameAsConstChar(BRepType::Void), "Void");
  // A null name is how a value outside the enum shows itself, so callers can use the name as a
  // test of validity.
  EXPECT_EQ(Enum::getNameAsConstChar(static_cast<BRepType::Enum>(3)), nullptr);
  EXPECT_EQ(Enum::getNameAsConstChar(static_cast<BRepType::Enum>(-1)), nullptr);
  EXPECT_EQ(Enum::getNameAsConstChar(static_cast<TessellatedShapeBuilderOutcome::Enum>(0)), nullptr);
  EXPECT_STREQ(Enum::getNameAsConstChar(TessellatedBuildIssueType::NumberOfIssueTypes), "NumberOfIssueTypes");
  // Pins the numeric value, so adding or removing an issue type before it makes this line fail.
  EXPECT_EQ(TessellatedBuildIssueType::NumberOfIssueTypes, 33);
}

TEST(PublicSurfacesTest, TellWhatTheyWereMadeOf) {
  // The axes are the world axes in rotated order and the origin has three different coordinates,
  // so a surface that swaps vectors or falls back to a default frame cannot pass. The order is
  // still right-handed: (0, 1, 0) cross (0, 0, 1) is (1, 0, 0).
  Frame const frame(XYZ(1, 2, 3), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(1, 0, 0));
  auto const expectFrame = [&](Frame const& found) {
    EXPECT_EQ(found.m_origin, frame.m_origin);
    EXPECT_EQ(found.m_x, frame.m_x);
    EXPECT_EQ(found.m_y, frame.m_y);
    EXPECT_EQ(found.m_z, frame.m_z);
  };
  Owner<CylSurf> const cylinder = CylSurf::create(frame, 2);
  expectFrame(cylinder->getFrameOfReference());
  EXPECT_EQ(cylinder->getRadiusProperty(), 2);
  Owner<ConeSurf> const cone = ConeSurf::create(frame, 0.5);
  expectFrame(cone->getFrameOfReference());
  EXPECT_EQ(cone->getHalfAngleProperty(), 0.5);
  // No normal is given here; the plane has to derive it from the two vectors, and the result must
  // equal the frame's z exactly.
  Plane const plane(frame.m_x, frame.m_y, frame.m_origin);
  EXPECT_EQ(plane.getXVecProperty(), frame.m_x);
  EXPECT_EQ(plane.getYVecProperty(), frame.m_y);
  EXPECT_EQ(plane.getNormalProperty(), frame.m_z);
  EXPECT_EQ(plane.getOriginProperty(), frame.m_origin);
}

struct PassingException : InvalidOperationException {
  using InvalidOperationException::InvalidOperationException;
  // Asks the translation to let this exception through as it is, although the function it names is
  // foreign to the caller.
  bool propagatesUnchanged() const override { return true; }
};

}

// A public function whose implementation raises what the test asks for. No public function stands in an unnamed namespace:
// Clang would write it with brackets, before those of the parameters.
class Sample {
 public:
  enum Raise { NOTHING, OWN, FOREIGN, PASSING, CANCELLED };

  int run(Raise what, int const* required) const {
    PublicCall const call;
    // Stands outside translate and before it, so a null is reported as the caller's mistake and
    // run_ never sees it.
    call.checkNotNull(required, "required");
    return call.translate([&] { return run_(what, required); });
  }

 private:
  // Raises on request one exception that carries the implementation's own id and three that carry
  // the id of some other function, which is the difference the translation acts on.
  int run_(Raise what, int const* required) const {
    FunctionId const foreign("Other", 1, "void other()");
    if (what == OWN) throw ArgumentException(getImplementationId("Sample"), "required", "own");
    if (what == FOREIGN) throw ArgumentException(foreign, "x", "foreign");
    if (what == PASSING) throw PassingException(foreign, "passing");
    if (what == CANCELLED) throw OperationCanceledException(foreign, "cancelled", true);
    // May dereference without a check, since run has already refused null.
    return *required;
  }
};

namespace {

TEST(PublicCallTest, TranslatesWhatComesBack) {
  int const value = 7;
  Sample const sample;
  EXPECT_EQ(sample.run(Sample::NOTHING, &value), 7);
  // This exception and the cancellation below both name a foreign function, yet neither becomes an
  // InternalException.
  EXPECT_THROW(sample.run(Sample::PASSING, &value), PassingException);
  EXPECT_THROW(sample.run(Sample::CANCELLED, &value), OperationCanceledException);
  try {
    sample.run(Sample::OWN, &value);
    // Reached only if nothing was thrown. An exception of another type is not caught here and
    // fails the test by itself.
    ADD_FAILURE();
  } catch (ArgumentException const& e) {
    EXPECT_STREQ(e.getMessage().c_str(), "own");
  }
  try {
    sample.run(Sample::FOREIGN, &value);
    ADD_FAILURE();
  } catch (InternalException const& e) {
    // A foreign ArgumentException arrives as an InternalException: its argument name would mean
    // nothing to the caller. The function that raised it is kept, the public message is left
    // empty, and the original text remains in what().
    EXPECT_STREQ(e.getFunctionId().getFile(), "Other");
    EXPECT_TRUE(e.getMessage().isEmpty());
    EXPECT_STREQ(e.what(), "foreign");
  }
  try {
    sample.run(Sample::FOREIGN, nullptr);  // refused before the implementation runs
    ADD_FAILURE();
  } catch (ArgumentNullException const& e) {
    EXPECT_STREQ(e.getArgumentName().c_str(), "required");
    EXPECT_STREQ(e.what(), "required is null.");
  }
}

// Some definitions declare several classes.
TEST(PublicCallTest, ChecksNameTheDefinition) {
  // Returns an empty string when the call does not throw, so a check that is missing shows up as a
  // wrong file name.
  auto const getFile = [](auto call) -> std::string {
    try {
      call();
      return "";
    } catch (ArgumentException const& e) {
      return e.getFunctionId().getFile();
    }
  };
  EXPECT_EQ(getFile([] { SolidOrShellTessellationControls().setAccuracy(0); }), "gensrc/SolidUtils.cpp");
  // An object made without a mesh has no shell component, so even index 0 is refused.
  EXPECT_EQ(getFile([] { TriangulatedSolidOrShell().getShellComponent(0); }), "gensrc/SolidUtils.cpp");
  EXPECT_EQ(getFile([] { FaceAPIUtils::GetFaceEdgesAsCurveLoops(nullptr); }), "gensrc/FaceAPI.cpp");
}

TEST(PublicCallTest, ChecksNameTheArgument) {
  PublicCall const call;
  struct {
    // Each check captures the PublicCall above by reference, so that object has to outlive the
    // table.
    std::function<void()> check;
    char const* message;
  } const cases[] = {{[&] { call.checkNotZero(XYZ(), "normal"); }, "normal has zero length."},
                     {[&] { call.checkUnit(XYZ(2, 0, 0), "basisX"); }, "basisX is not length 1.0."},
                     {[&] { call.checkOrthogonal(XYZ(1, 0, 0), XYZ(1, 1, 0), "basisX", "basisY"); },
                      "The vectors basisX and basisY are not perpendicular."},
                     {[&] { call.checkPositiveLength(30001, "radius"); },
                      "The given value for radius must be greater than 0 and no more than 30000 feet."},
                     {[&] { call.checkNotHelical(nullptr, "pCurve"); },
                      "The input pCurve points to a helical curve and is not supported for this operation."},
                     {[&] { call.checkEnum(false, "type", "BRepType"); }, "Please refer to BRepType."}};
  // The cases sit just beyond what is allowed where there is a limit, such as 30001 against 30000.
  // The whole message is compared, so changing its wording means changing it here too.
  for (auto const& c : cases) {
    try {
      c.check();
      // Adds the expected message, because all cases share this line and the failure would not
      // tell which one it was.
      ADD_FAILURE() << c.message;
    } catch (ArgumentException const& e) {
      EXPECT_STREQ(e.getMessage().c_str(), c.message);
    }
  }
}

}
