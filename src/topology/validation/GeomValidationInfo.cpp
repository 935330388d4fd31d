/*
 * Keeps the record of what a validation found and turns it into a readable message. A table gives
 * each kind of problem a name and a text, and the kind serves as the index into it. set() stores
 * the kind with its pointers, integers and reals. getErrorMessage() later checks that the record
 * holds what the text asks for and fills the placeholders, taking each sort of value in the order
 * in which it was recorded.
 */
#include "topology/validation/GeomValidationInfo.h"

#include <string>
#include <string_view>

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "GeomValidationInfo";

namespace {

struct Problem {
  char const* m_name;
  char const* m_message;  // with a %p for each node of the record, a %d for each integer and a %lf for each real
};

// The row number is the value of the type, so the rows must follow the order of
// GeomValidationInfoType: GVI_FACE_HAS_NO_SURFACE is 12 and stands in row 12, counted from 0.
// Whoever sets a type must pass values that suit its text here.
constexpr Problem PROBLEMS[] = {
    {"GVI_VALID", ""},
    {"GVI_NULL_FACE", "m_pFaces[%d] is null."},
    {"GVI_GFACE_NOT_A_FACE", "GFace m_pFaces[%d] = 0x%p is not a Face."},
    {"GVI_REPEATED_FACE", "Face m_pFaces[%d] = 0x%p appears twice in the list of faces."},
    {"GVI_NULL_EDGE", "m_pEdges[%d] is null."},
    {"GVI_REPEATED_EDGE", "Edge m_pEdges[%d] = 0x%p appears twice in the list of edges."},
    {"GVI_UNACCEPTABLE_TESS_TOL", "Tessellation tolerance is too small or too big: %.10lf."},
    {"GVI_UNACCEPTABLE_VERTEX_TOL", "Vertex tolerance is too small or too big: %.10lf."},
    {"GVI_SOLID_OR_VOID_HAS_NO_ACTIVE_FACES", "The solid or void has no active faces."},
    {"GVI_SOLID_OR_VOID_NOT_CLOSED", "Edge m_pEdges[%d] = 0x%p in the solid or void is not two-sided."},
    {"GVI_SOLID_OR_VOID_HAS_NO_ACTIVE_EDGES", "The solid or void has no active edges."},
    {"GVI_SOLID_OR_VOID_HAS_WRONG_ORIENTATION", "The solid or void has the wrong orientation."},
    {"GVI_FACE_HAS_NO_SURFACE", "Face 0x%p has no surface."},
    {"GVI_FACE_HAS_UNSET_ENVELOPE", "Face 0x%p has a surface with an unset envelope."},
    {"GVI_FACE_ENVELOPE_IS_NOT_CURRENT", "Face 0x%p does not have its envelope marked as current."},
    {"GVI_FACE_HAS_NO_EDGELOOPS", "Face 0x%p has no EdgeLoops."},
    {"GVI_GEDGELOOP_IS_NOT_AN_EDGELOOP", "GEdgeLoop 0x%p in face 0x%p is not an EdgeLoop."},
    {"GVI_EDGELOOP_APPEARS_TWICE", "EdgeLoop 0x%p appears twice in face 0x%p."},
    {"GVI_EDGELOOP_POINTS_TO_WRONG_FACE", "EdgeLoop 0x%p points to face 0x%p instead of to the owning face 0x%p."},
    {"GVI_FACE_CONTAINS_INVALID_LOOPS", "The following EdgeLoops in face 0x%p are invalid: "},
    {"GVI_INCORRECT_EDGELOOP_ORIENTATION", "Face 0x%p contains an incorrectly oriented EdgeLoop."},
    {"GVI_FACE_ENVELOPE_IS_TOO_SMALL", "Face 0x%p has an envelope that is too small."},
    {"GVI_ACTIVE_EDGE_HAS_NO_FACES", "Edge 0x%p is active but has no faces."},
    {"GVI_ACTIVE_EDGE_HAS_AN_INACTIVE_FACE", "Active edge 0x%p has an inactive face."},
    {"GVI_EDGE_HAS_OVERLAPPING_FACES", "Edge 0x%p has overlapping faces."},
    {"GVI_FACES_OF_EDGE_ARE_IDENTICAL", "Edge 0x%p has identical faces on its two sides."},
    {"GVI_EDGE_HAS_FACE_WITH_NO_SURFACE", "Edge 0x%p has a face with no surface."},
    {"GVI_EDGE_HAS_TOO_FEW_EDGEPNTS",
     "Edge 0x%p has too few EdgePnts (%d). All edges must have at least two EdgePnts, and non-linear edge must have at "
     "least three EdgePnts."},
    {"GVI_EDGE_IS_DEGENERATE", "Edge 0x%p is degenerate."},
    {"GVI_FACES_DO_NOT_COINCIDE_AT_EDGEPNT",
     "Faces of edge 0x%p do not coincide at EdgePnt %d; face distance = %10lf, vertex tolerance = %10lf."},
    {"GVI_EDGE_TESSELLATION_TOO_COARSE",
     "Edge 0x%p has a coarse tessellation: distance of tessellation to edge >= %10lf, tessellation tolerance = %10lf."},
    {"GVI_EDGE_EVALUATION_TOO_COARSE",
     "Edge 0x%p has an inaccurate 3D evaluation: distance of evaluated edge to true edge >= %10lf, vertex tolerance = "
     "%10lf."},
    {"GVI_EDGELOOP_HAS_NO_EDGES", "EdgeLoop 0x%p has no edges."},
    {"GVI_EDGELOOP_HAS_NO_FACE", "EdgeLoop 0x%p has no face."},
    {"GVI_FACE_OF_EDGELOOP_HAS_NO_SURFACE", "The face that EdgeLoop 0x%p points to has no surface."},
    {"GVI_SINGLE_EDGE_IN_EDGELOOP", "EdgeLoop 0x%p is not open but contains just one edge."},
    {"GVI_EDGELOOP_HAS_INVALID_PREV_PTR",
     "EdgeLoop 0x%p has a \"prev\" pointer that is null or does not point to an edge."},
    {"GVI_EDGE_APPEARS_TWICE_IN_EDGELOOP", "Edge 0x%p appears twice in EdgeLoop 0x%p."},
    {"GVI_EDGE_OF_EDGELOOP_POINTS_TO_DIFFERENT_FACE",
     "Edge 0x%p in EdgeLoop 0x%p points to a different face than the EdgeLoop."},
    {"GVI_EDGE_HAS_INVALID_PREV_PTR", "Edge 0x%p has a \"prev\" pointer equal to 0x%p; it should be 0x%p."},
    {"GVI_EDGE_HAS_NULL_PREV_OR_NEXT_PTR_ON_OTHER_SIDE",
     "Edge 0x%p has a null \"prev\" or \"next\" pointer on side %d."},
    {"GVI_EDGES_DO_NOT_MEET_ON_FACE",
     "Edges 0x%p and 0x%p are topologically adjacent on face 0x%p but they do not meet."},
    {"GVI_EDGELOOP_HAS_INCORRECT_PREV_PTR",
     "EdgeLoop 0x%p has a \"prev\" pointer equal to 0x%p, but the last edge is 0x%p."},
    {"GVI_LAST_EDGE_HAS_INVALID_NEXT_PTR", "The last edge 0x%p in EdgeLoop 0x%p has an invalid \"next\" pointer 0x%p."},
    {"GVI_EDGELOOP_HAS_UNSET_ENVELOPE", "EdgeLoop 0x%p has an unset envelope."},
    {"GVI_EDGELOOP_ENVELOPE_IS_TOO_SMALL", "EdgeLoop 0x%p has an envelope that is too small."},
    {"GVI_SOLID_OR_VOID_HAS_ACTIVE_TWO_SIDED_FACES",
     "Face 0x%p is active and two-sided; this is disallowed for a solid or void."},
    {"GVI_EDGE_IS_CLOSED", "Edge 0x%p is closed."},
    {"GVI_EDGE_IS_TOO_SHORT",
     "Edge 0x%p is unacceptably short: edge length =  %.10lf, short edge tolerance =  %.10lf."},
    {"GVI_EDGELOOP_HAS_INVALID_EDGE_CHAINS", "EdgeLoop 0x%p has invalid edge chains."},
};
// Compares the numbers of rows and types only; two rows in the wrong order would still compile.
static_assert(std::size(PROBLEMS) == GVI_NUM_TYPES);

char const UNKNOWN_PROBLEM[] = "Unknown type of invalidity.";

// The extra entry names GVI_NUM_TYPES, so index 50 can be read too.
constexpr std::array<char const*, GVI_NUM_TYPES + 1> listNames() {
  std::array<char const*, GVI_NUM_TYPES + 1> names{};
  for (int i = 0; i < GVI_NUM_TYPES; ++i) names[i] = PROBLEMS[i].m_name;
  names[GVI_NUM_TYPES] = "GVI_NUM_TYPES";
  return names;
}

// The next conversion of a text, as "%.10lf"; its last letter tells the kind. Empty behind the last one.
std::string_view findConversion(std::string_view text) {
  // In "Face 0x%p has no surface." the percent sign is at 7 and the p at 8, so 8 + 1 - 7 = 2
  // characters are taken. Each conversion must end in p, d or f, and a literal percent sign would
  // be taken for the start of one.
  size_t const start = text.find('%');
  return start == text.npos ? std::string_view() : text.substr(start, text.find_first_of("pdf", start) + 1 - start);
}

int countConversions(std::string_view text, char kind) {
  int count = 0;
  // The conversion is a view into the text, so the distance from the text's start to the
  // conversion's end is where the search goes on. GVI_EDGE_IS_TOO_SHORT yields 1 for 'p', 0 for
  // 'd' and 2 for 'f'.
  for (std::string_view c; !(c = findConversion(text)).empty(); text = text.substr(c.end() - text.begin()))
    count += c.back() == kind;
  return count;
}

// A kind of value that the text doesn't name may be there in any number.
template <class T>
bool valuesFit(std::string_view text, char kind, Arr<T> const& values) {
  int const count = countConversions(text, kind);
  // A text without %d, for instance, accepts a record with integers, which then stay unprinted.
  // Where the text names the kind, a value too few or too many is refused.
  return count == 0 || count == values.size();
}

// Each kind has its own counter, so kinds may mix in a text: "m_pFaces[%d] = 0x%p" takes the first
// integer, then the first pointer. The counters aren't checked against the arrays, so
// getErrorMessage() must have compared the sizes before.
std::string writeMessage(std::string_view text, GeomValidationInfo const& info) {
  std::string message;
  int numPtrs = 0, numInts = 0, numDoubles = 0;
  for (std::string_view c; !(c = findConversion(text)).empty(); text = text.substr(c.end() - text.begin())) {
    message += text.substr(0, c.begin() - text.begin());
    switch (c.back()) {
      case 'p':
        message += AString::format("%p", info.getPtrVals()[numPtrs++]).str();
        break;
      case 'd':
        message += std::to_string(info.getIntVals()[numInts++]);
        break;
      default:
        // Keeps the width and precision of the text, so 0.001 under "%.10lf" becomes 0.0010000000.
        // The copy into a string adds the terminating null, without which the format would run on
        // into the rest of the text.
        message += AString::format(std::string(c).c_str(), info.getDoubleVals()[numDoubles++]).str();
    }
  }
  return message.append(text);
}

// The face, then its loops.
std::string listInvalidLoops(std::string_view text, GeomValidationInfo const& info) {
  std::string message = writeMessage(text, info);
  Arr<void const*> const& ptrs = info.getPtrVals();
  // Pointer 0 is the face, already written by writeMessage(). With two loops the list gets a comma
  // after the first and a full stop after the second.
  for (int i = 1; i < ptrs.size(); ++i)
    message += AString::format(i + 1 < ptrs.size() ? "0x%p, " : "0x%p.", ptrs[i]).str();
  return message;
}

}

std::array<char const*, GVI_NUM_TYPES + 1> const GeomValidationInfo::GeomValidationInfoTypeNames = listNames();

void GeomValidationInfo::set(GeomValidationInfoType type, std::initializer_list<void const*> ptrs,
                             std::initializer_list<int> ints, std::initializer_list<double> doubles) {
  // Comes first since it resets the type as well and drops the values of an earlier problem.
  clear();
  m_type = type;
  // Null pointers are stored too, so that later ones keep their places in the message.
  for (void const* ptr : ptrs) appendPtrVal(ptr);
  for (int value : ints) appendIntVal(value);
  for (double value : doubles) appendDoubleVal(value);
}

Err GeomValidationInfo::getErrorMessage(AString& message) const {
  // Stands unless a proper message replaces it at the end.
  message = UNKNOWN_PROBLEM;
  // GVI_NUM_TYPES has no row, so it is refused along with values outside the enumeration before
  // the table is read.
  if (m_type < GVI_VALID || m_type >= GVI_NUM_TYPES)
    return A_FAIL(ERR_SUCCESS, 8, "Unexpected value for m_type in GeomValidationInfo::getErrorMessage.");

  std::string_view const text = PROBLEMS[m_type].m_message;
  bool const listsLoops = m_type == GVI_FACE_CONTAINS_INVALID_LOOPS;
  // The number of loops varies, so only a minimum is asked: the face and one loop.
  bool const fits = listsLoops ? m_ptrVals.size() >= 2
                               : valuesFit(text, 'p', m_ptrVals) && valuesFit(text, 'd', m_intVals) &&
                                     valuesFit(text, 'f', m_doubleVals);
  if (!fits) return A_FAIL(ERR_FAILURE, 5, "Invalid array size in GeomValidationInfo::getErrorMessage.");
  message = listsLoops ? listInvalidLoops(text, *this) : writeMessage(text, *this);
  return ERR_SUCCESS;
}
