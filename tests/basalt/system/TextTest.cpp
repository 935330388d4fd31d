/*
 * Checks formatting, conversion between UTF-8 and UTF-16, trimming and splitting of strings, and
 * the order of element ids, mostly by comparing whole results with literals.
 */
#include "basalt/Text.h"

#include <gtest/gtest.h>

#include "basalt/Host.h"

namespace {

TEST(AString, formatsPointersAsBareDigits) {
  int const* const p = reinterpret_cast<int const*>(0x7ffeABCDull);
  EXPECT_EQ(AString::format("%s 0x%p %% %-4d|%5.2f", "at", p, 7, 1.5).str(), "at 0x000000007FFEABCD % 7   | 1.50");
  // Long enough to exceed a small fixed buffer.
  std::string const text(2000, 'x');
  EXPECT_EQ(AString::format("%s", text.c_str()).str(), text);
}

TEST(AString, formatsTextsOfTheHost) {
  EXPECT_EQ(AString::formatRes(54132, "Gap", 2, 7).str(), "Gap: 2 (face set 7)");
  // Positions count the arguments after the id: %3$d takes 4 and %2$d takes 5, while the empty
  // first one is not used.
  HostResources::setText(70001, "%3$d of %2$d");
  EXPECT_EQ(AString::formatRes(70001, "", 5, 4).str(), "4 of 5");
  EXPECT_TRUE(AString::formatRes(70002).isEmpty());
}

TEST(AString, convertsToUtf16AndBack) {
  struct Case {
    std::string utf8;
    std::u16string utf16;
    bool reversible;
  };
  // Each malformed byte becomes one U+FFFD, so the original bytes cannot be restored.
  Case const cases[] = {
      {"a\u00E9\u20AC\U0001F600\U0010FFFF", u"a\u00E9\u20AC\U0001F600\U0010FFFF", true},
      {"\xC3", u"\uFFFD", false},                                // cut off
      {"\xC0\x80x", u"\uFFFD\uFFFDx", false},                    // longer than needed
      {"\xED\xA0\x80", u"\uFFFD\uFFFD\uFFFD", false},            // half a surrogate pair
      {"\xF4\x90\x80\x80", u"\uFFFD\uFFFD\uFFFD\uFFFD", false},  // beyond the last character
  };
  for (Case const& c : cases) {
    EXPECT_EQ(AString(c.utf8).utf16(), c.utf16);
    EXPECT_EQ(AString(c.utf16).str() == c.utf8, c.reversible);
  }
  // Neither surrogate has its partner beside it; each becomes one U+FFFD and the b between them
  // survives.
  EXPECT_EQ(AString(std::u16string{u'a', 0xD83D, u'b', 0xDE00}).str(), "a\uFFFDb\uFFFD");
}

TEST(AString, trimsAndSplits) {
  AString text = " \t one  two \n";
  text.trim();
  EXPECT_EQ(text.str(), "one  two");
  // The two inner blanks, kept by trim, make one separator and no empty piece.
  Arr<AString> const pieces = text.split();
  ASSERT_EQ(pieces.size(), 2);
  EXPECT_EQ(pieces[1].str(), "two");
  EXPECT_TRUE(AString("  ").split().empty());
  AString blank = "  ";
  blank.trim();
  EXPECT_TRUE(blank.isEmpty());
}

TEST(HostOrLinkElementId, tellsLinkedElementsFromTheHosts) {
  HostOrLinkElementId const host(ElementId(-1), ElementId(7));
  HostOrLinkElementId const linked(ElementId(7), ElementId(3));
  EXPECT_EQ(host.m_elementId, 7);
  EXPECT_EQ(host.m_foreignRef.m_id, -1);
  EXPECT_EQ(linked.m_elementId, 7);
  EXPECT_EQ(linked.m_foreignRef.m_id, 3);
  // Both hold 7 as m_elementId, the host's taken from its second argument since the first is -1,
  // so -1 < 3 decides.
  EXPECT_TRUE(host < linked);
  EXPECT_FALSE(linked < host);
}

}
