/*
 * Checks how the record of a validation problem becomes a text. The type chooses the message, and
 * the pointers, ints and doubles added to the record fill its gaps in the order they were added. A
 * record whose values don't fit its type is reported and gets a general text.
 */
#include "topology/validation/GeomValidationInfo.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"

namespace {

// An address to print, behind which there is no node, so nothing may follow it.
void const* const NODE = reinterpret_cast<void const*>(0xAB);
std::string const HEX = "0x00000000000000AB";

std::string getMessage(GeomValidationInfo const& info, Err expected) {
  AString message;
  EXPECT_EQ(info.getErrorMessage(message), expected);
  return message.str();
}

TEST(GeomValidationInfoTest, MessagesNameTheValues) {
  // The first two types ignore ints that they have no use for. The last case takes the first
  // pointer as the face and lists the other two as its loops.
  struct {
    GeomValidationInfoType type;
    std::vector<void const*> ptrs;
    std::vector<int> ints;
    std::vector<double> doubles;
    std::string message;
  } const cases[] = {
      {GVI_VALID, {}, {1}, {}, ""},
      {GVI_SOLID_OR_VOID_HAS_WRONG_ORIENTATION, {}, {1, 2}, {}, "The solid or void has the wrong orientation."},
      {GVI_REPEATED_EDGE, {NODE}, {7}, {}, "Edge m_pEdges[7] = " + HEX + " appears twice in the list of edges."},
      {GVI_EDGE_IS_TOO_SHORT,
       {NODE},
       {},
       {0.001, 0.5},
       "Edge " + HEX + " is unacceptably short: edge length =  0.0010000000, short edge tolerance =  0.5000000000."},
      {GVI_EDGE_HAS_NULL_PREV_OR_NEXT_PTR_ON_OTHER_SIDE,
       {NODE},
       {1},
       {},
       "Edge " + HEX + " has a null \"prev\" or \"next\" pointer on side 1."},
      {GVI_FACE_CONTAINS_INVALID_LOOPS,
       {NODE, NODE, NODE},
       {},
       {},
       "The following EdgeLoops in face " + HEX + " are invalid: " + HEX + ", " + HEX + "."},
  };
  for (auto const& test : cases) {
    GeomValidationInfo info;
    info.set(test.type);
    for (void const* ptr : test.ptrs) info.appendPtrVal(ptr);
    for (int value : test.ints) info.appendIntVal(value);
    for (double value : test.doubles) info.appendDoubleVal(value);
    EXPECT_EQ(getMessage(info, ERR_SUCCESS), test.message);
  }
}

TEST(GeomValidationInfoTest, RecordsThatDontFitTheirTypeAreReported) {
  // The first lacks the pointer, the second has an int too many and the third names a face but no
  // loop. They get the same text as an unknown type, and only the returned error and the report
  // tell them apart.
  GeomValidationInfo withoutNode, withTwoIndices, withoutLoops, unknown;
  withoutNode.set(GVI_GFACE_NOT_A_FACE, {}, {3});
  withTwoIndices.set(GVI_SOLID_OR_VOID_NOT_CLOSED, {NODE}, {3, 4});
  withoutLoops.set(GVI_FACE_CONTAINS_INVALID_LOOPS, {NODE});
  unknown.set(GVI_NUM_TYPES);

  DbgReportCapture const reports;
  for (GeomValidationInfo const* info : {&withoutNode, &withTwoIndices, &withoutLoops})
    EXPECT_EQ(getMessage(*info, ERR_FAILURE), "Unknown type of invalidity.");
  EXPECT_EQ(reports.count("Invalid array size"), 3);
  EXPECT_EQ(getMessage(unknown, ERR_SUCCESS), "Unknown type of invalidity.");
  EXPECT_EQ(reports.count("Unexpected value for m_type"), 1);
}

}
