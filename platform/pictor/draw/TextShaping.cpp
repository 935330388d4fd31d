/*
 * Splits a line into runs of one direction and script, orders them for display and turns each into
 * placed glyphs. itemizeText decodes the UTF-16, gets levels from FriBidi and scripts from
 * HarfBuzz, and joins equal neighbours; getVisualOrder works on the levels of those runs, and
 * shapeTextRun passes one run to HarfBuzz. Runs count in UTF-16 units, though levels and scripts
 * are found for whole characters.
 */
#include <fribidi.h>
#include <hb.h>

#include <algorithm>

#include "pictor/draw/FontFiles.h"
#include "pictor/draw/TextFont.h"

namespace {
struct Character {
  char32_t code;
  int start, length;  // in UTF-16
  uint8_t level;
  hb_script_t script;
};
}

// Needs *at inside the text. The pair D83D DE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600; a
// surrogate without its partner comes back as it is.
char32_t readCharacter(std::u16string_view text, size_t* at) {
  char32_t const first = text[(*at)++];
  bool const isPair =
      first >= 0xD800 && first < 0xDC00 && *at < text.size() && text[*at] >= 0xDC00 && text[*at] < 0xE000;
  return isPair ? 0x10000 + ((first - 0xD800) << 10) + (text[(*at)++] - 0xDC00) : first;
}

static Arr<Character> readCharacters(char16_t const* text, int length) {
  Arr<Character> out;
  for (size_t i = 0; i < size_t(length);) {
    size_t const start = i;
    char32_t const code = readCharacter({text, size_t(length)}, &i);
    out.append({code, int(start), int(i - start), 0, hb_unicode_script(hb_unicode_funcs_get_default(), code)});
  }
  return out;
}

static bool findLevels(Arr<Character>& characters) {
  int const count = characters.size();
  Arr<FriBidiChar> codes(count);
  Arr<FriBidiCharType> types(count);
  Arr<FriBidiBracketType> brackets(count);
  Arr<FriBidiLevel> levels(count);
  for (int i = 0; i < count; ++i) codes[i] = characters[i].code;
  fribidi_get_bidi_types(codes.data(), count, types.data());
  fribidi_get_bracket_types(codes.data(), count, types.data(), brackets.data());
  // The base direction is fixed from left to right, not taken from the text, so plain Latin text
  // gets level 0.
  FriBidiParType direction = FRIBIDI_PAR_LTR;
  if (!fribidi_get_par_embedding_levels_ex(types.data(), brackets.data(), count, &direction, levels.data()))
    return false;
  for (int i = 0; i < count; ++i) characters[i].level = uint8_t(levels[i]);
  return true;
}

// Signs that all scripts share belong to the text before them, leading ones to the text behind.
static void joinSharedSigns(Arr<Character>& characters) {
  auto const isShared = [](Character const& c) {
    return c.script == HB_SCRIPT_COMMON || c.script == HB_SCRIPT_INHERITED;
  };
  // Supplies the script for leading shared signs. If there are only shared signs, all become
  // COMMON and the script doesn't split the line.
  auto const first = std::find_if_not(characters.begin(), characters.end(), isShared);
  hb_script_t script = first == characters.end() ? HB_SCRIPT_COMMON : first->script;
  for (Character& c : characters) {
    if (!isShared(c)) script = c.script;
    c.script = script;
  }
}

bool itemizeText(char16_t const* text, int length, Arr<TextRun>& runs) {
  runs.clear();
  // An empty text succeeds without runs, even when the pointer is null; a negative length fails.
  if (!text || length <= 0) return length == 0;
  Arr<Character> characters = readCharacters(text, length);
  if (!findLevels(characters)) return false;
  joinSharedSigns(characters);
  for (Character const& c : characters) {
    bool const goesOn = !runs.empty() && runs.back().level == c.level && runs.back().script == uint32_t(c.script);
    if (!goesOn) runs.append({c.start, 0, c.level, uint32_t(c.script)});
    runs.back().length += c.length;
  }
  return true;
}

void getVisualOrder(Arr<TextRun> const& runs, Arr<int>& order) {
  order.clear();
  int highest = 0;
  for (int i = 0; i < runs.size(); ++i) {
    order.append(i);
    highest = std::max<int>(highest, runs[i].level);
  }
  // Reverses each stretch at or above a level, from the deepest level down to 1. Levels 0 1 2 1 0
  // leave the order alone at level 2, and level 1 turns it into 0 3 2 1 4. Only whole runs move;
  // HarfBuzz already delivers the glyphs of a right-to-left run from left to right.
  for (int level = highest; level >= 1; --level) {
    auto const isDeeper = [&](int i) { return runs[i].level >= level; };
    for (int* from = order.begin(); (from = std::find_if(from, order.end(), isDeeper)) != order.end();) {
      int* const to = std::find_if_not(from, order.end(), isDeeper);
      std::reverse(from, to);
      from = to;
    }
  }
}

bool shapeTextRun(TextFont const& font, char16_t const* text, TextRun const& run, Arr<PlacedGlyph>& out,
                  int* lineAhead) {
  out.clear();
  hb_font_t* const shaper = getFontShaper(font.getPath());
  if (!shaper || !text) return false;
  std::unique_ptr<hb_buffer_t, decltype(&hb_buffer_destroy)> const buffer(hb_buffer_create(), hb_buffer_destroy);
  // The text starts at the line's beginning, not the run's, so that HarfBuzz sees what precedes
  // the run, which matters for joined letters.
  hb_buffer_add_utf16(buffer.get(), reinterpret_cast<uint16_t const*>(text), run.start + run.length, run.start,
                      run.length);
  hb_buffer_set_direction(buffer.get(), run.level & 1 ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
  hb_buffer_set_script(buffer.get(), hb_script_t(run.script));
  hb_shape(shaper, buffer.get(), nullptr, 0);
  if (!hb_buffer_allocation_successful(buffer.get())) return false;

  unsigned count = 0;
  hb_glyph_info_t const* const infos = hb_buffer_get_glyph_infos(buffer.get(), &count);
  hb_glyph_position_t const* const places = hb_buffer_get_glyph_positions(buffer.get(), &count);
  int ahead = lineAhead ? *lineAhead : 0;
  for (unsigned i = 0; i < count; ++i) {
    // After shaping, codepoint holds a glyph index, no longer a character.
    uint32_t const glyph = infos[i].codepoint;
    out.append({glyph, (places[i].x_offset + ahead) * font.getUnit(), -places[i].y_offset * font.getUnit()});
    // The caller's pen moves by plain advances, so the difference to the shaped ones is carried
    // into later offsets. If a plain advance of 1000 is kerned to 900, the next glyph gets -100
    // file units. The sum goes on from run to run through lineAhead, so the runs of a line must be
    // shaped in visual order.
    ahead += places[i].x_advance - hb_font_get_glyph_h_advance(shaper, glyph);
  }
  if (lineAhead) *lineAhead = ahead;
  return true;
}
