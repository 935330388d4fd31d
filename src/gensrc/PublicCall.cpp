#include "gensrc/PublicCall.h"

#include <cstring>

#include "basalt/Utilities.h"
#include "pictor/curves/CurveValidation.h"
#include "surfaces/Surface.h"

namespace {

// The file as seen from the folder of the public layer: the path up to it depends on the machine that built it.
char const* shorten(char const* file) {
  char const* folder = std::strstr(file, "gensrc/");
  return folder ? folder : file;
}

AString quote(char const* before, char const* name, char const* after) {
  return AString::format("%s%s%s", before, name, after);
}

}

FunctionId PublicCall::getId(Where where) const {
  return FunctionId(shorten(where.file_name()), static_cast<int>(where.line()), m_signature);
}

void PublicCall::checkNotNull(void const* argument, char const* name, Where where) const {
  if (!argument) throw ArgumentNullException(getId(where), name);
}

void PublicCall::checkArgument(bool accepted, char const* name, char const* message, Where where) const {
  if (!accepted) throw ArgumentException(getId(where), name, message);
}

void PublicCall::checkInRange(bool accepted, char const* name, char const* message, Where where) const {
  if (!accepted) throw ArgumentOutOfRangeException(getId(where), name, message);
}

void PublicCall::checkConsistent(bool accepted, char const* name, char const* message, Where where) const {
  if (!accepted) throw ArgumentsInconsistentException(getId(where), name, message);
}

void PublicCall::checkState(bool accepted, char const* message, Where where) const {
  if (!accepted) throw InvalidOperationException(getId(where), message);
}

void PublicCall::checkEnum(bool isNamedValue, char const* name, char const* enumName, Where where) const {
  if (!isNamedValue) throw ArgumentOutOfRangeException(getId(where), name, quote("Please refer to ", enumName, "."));
}

void PublicCall::checkWithinLengthLimits(XYZ const& pnt, char const* name, Where where) const {
  checkArgument(XYZValidation::isWithinLengthLimits_(pnt), name, "The input point lies outside of Tavro design limits.",
                where);
}

void PublicCall::checkNotZero(XYZ const& vec, char const* name, Where where) const {
  if (!XYZValidation::isNotZero_(vec))
    throw ArgumentOutOfRangeException(getId(where), name, quote("", name, " has zero length."));
}

void PublicCall::checkUnit(XYZ const& vec, char const* name, Where where) const {
  if (!XYZValidation::isUnit_(vec))
    throw ArgumentOutOfRangeException(getId(where), name, quote("", name, " is not length 1.0."));
}

void PublicCall::checkOrthogonal(XYZ const& a, XYZ const& b, char const* nameA, char const* nameB, Where where) const {
  if (!XYZValidation::vecsAreOrthogonal_(a, b))
    throw ArgumentsInconsistentException(getId(where), nameA,
                                         AString::format("The vectors %s and %s are not perpendicular.", nameA, nameB));
}

void PublicCall::checkDifferent(XYZ const& a, XYZ const& b, char const* nameA, char const* nameB, Where where) const {
  if (!XYZValidation::pointsAreDifferent_(a, b))
    throw ArgumentsInconsistentException(getId(where), nameA,
                                         AString::format("The vectors %s and %s are coincident.", nameA, nameB));
}

void PublicCall::checkBasis(XYZ const& x, XYZ const& y, XYZ const& z, Where where) const {
  checkConsistent(Surface::isValidBasis(x, y, z), "xVec",
                  "The input vectors are not of unit length or are not orthogonal.", where);
}

void PublicCall::checkFrame(Frame const& frame, Where where) const {
  checkArgument(frame.canDefineTavroGeometry(), "frameOfReference",
                "This Frame object may not be used as a local frame of reference.", where);
}

void PublicCall::checkPositiveLength(double length, char const* name, Where where) const {
  if (!DoubleValidation::isPositiveLength_(length))
    throw ArgumentOutOfRangeException(
        getId(where), name,
        quote("The given value for ", name, " must be greater than 0 and no more than 30000 feet."));
}

void PublicCall::checkZeroOrOne(int index, char const* name, Where where) const {
  if (!IntegerValidation::isZeroOrOne_(index))
    throw ArgumentOutOfRangeException(getId(where), name, quote("The given value for ", name, " is not 0 or 1."));
}

void PublicCall::checkConformal(Trf const& trf, Where where) const {
  checkInRange(TrfValidation::isConformal_(trf), "transform", "transform is not conformal.", where);
}

void PublicCall::checkScalePositive(Trf const& trf, Where where) const {
  checkInRange(TrfValidation::isScalePositive_(trf), "transform", "transform has a scale that is negative or zero.",
               where);
}

void PublicCall::checkArcAngles(double startAngle, double endAngle, Where where) const {
  checkConsistent(
      GNodeCreationValidation::areStartEndAnglesValidForArc_(startAngle, endAngle), "startAngle",
      "Start angle must be less than end angle and their difference must be less than or equal to two times PI.",
      where);
}

void PublicCall::checkBoundCurve(GCurve const* curve, char const* name, bool namedInMessage, Where where) const {
  if (!GNodeInputValidation::isBoundCurve(curve))
    throw ArgumentException(getId(where), name, quote("The input ", namedInMessage ? name : "curve", " is not bound."));
}

void PublicCall::checkNotDegenerate(GCurve const* curve, char const* name, bool namedInMessage, Where where) const {
  if (!GNodeInputValidation::isCurveNotDegenerate(curve))
    throw ArgumentException(
        getId(where), name,
        quote("The ", namedInMessage ? name : "curve", " is degenerate (its length is too close to zero)."));
}

void PublicCall::checkNotHelical(GCurve const* curve, char const* name, Where where) const {
  if (!GNodeInputValidation::isNonHelicalCurve(curve))
    throw ArgumentException(
        getId(where), name,
        quote("The input ", name, " points to a helical curve and is not supported for this operation."));
}

void PublicCall::checkNoHelices(Arr<GCurve const*> const& curves, char const* name, Where where) const {
  checkArgument(GNodeInputValidation::hasNoHelicalCurves_(curves), name,
                "The input curves contains at least one helical curve and is not supported for this operation.", where);
}

void PublicCall::checkOpenOrShort(GCurve const* curve, char const* name, Where where) const {
  checkArgument(GNodeInputValidation::isCurveOpenOrShort_(curve), name,
                "The endpoints of the curve are close enough that Tavro considers it a closed curve.", where);
}

void PublicCall::checkLongEnoughForCurve(double thickness, char const* name, Where where) const {
  checkArgument(GNodeInputValidation::isNotTooShortLengthForCurve_(thickness), name,
                "The input thickness is too short for a curve.", where);
}
