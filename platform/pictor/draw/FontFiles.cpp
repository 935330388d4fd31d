/*
 * Keeps the list of font files that text may choose from, and opens them with FreeType and
 * HarfBuzz. The list is shared by all threads under a mutex and begins with the standard files;
 * opened faces and shapers belong to one thread and are stored by path. A search reads only the
 * list, and the path it finds is what the getters take to open the font for the calling thread.
 */
#include "pictor/draw/FontFiles.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_SFNT_NAMES_H
#include FT_TRUETYPE_IDS_H
#include <hb.h>

#include <algorithm>
#include <map>
#include <mutex>
#include <vector>

#include "basalt/Text.h"
#include "basalt/containers/Immortal.h"

namespace {

// Nothing else on the machine counts, so that texts look the same everywhere.
constexpr char const* STANDARD_FILES[] = {"DejaVuSans.ttf",          "DejaVuSans-Bold.ttf", "DejaVuSansMono.ttf",
                                          "DejaVuSansMono-Bold.ttf", "DejaVuSerif.ttf",     "DejaVuSerif-Bold.ttf"};
constexpr char const* STANDARD_FOLDER = "/usr/share/fonts/truetype/dejavu/";
constexpr char const* STANDARD_FAMILY = "dejavu sans";

// Changes ASCII letters only, whatever the locale, so the bytes of other UTF-8 characters stay
// intact.
std::string toLower(std::string text) {
  std::transform(text.begin(), text.end(), text.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; });
  return text;
}

std::string getFamily(FT_Face face) { return toLower(face->family_name ? face->family_name : ""); }

std::string getMenuName(FT_Face face) {
  FT_SfntName name;
  for (FT_UInt i = 0; i < FT_Get_Sfnt_Name_Count(face); ++i) {
    if (FT_Get_Sfnt_Name(face, i, &name) || name.name_id != TT_NAME_ID_FONT_FAMILY ||
        name.platform_id != TT_PLATFORM_MICROSOFT || name.language_id != TT_MS_LANGID_ENGLISH_UNITED_STATES)
      continue;
    std::u16string text;
    // These records hold UTF-16 with the high byte first: the bytes 0x00 0x4C make the letter L.
    // An odd byte at the end is ignored.
    for (FT_UInt k = 0; k + 1 < name.string_len; k += 2)
      text += static_cast<char16_t>(name.string[k] << 8 | name.string[k + 1]);
    return toLower(AString(text).str());
  }
  return getFamily(face);
}

struct Registry {
  std::mutex m_mutex;
  std::vector<FontFile> m_files;

  Registry() {
    for (char const* name : STANDARD_FILES) add(std::string(STANDARD_FOLDER) + name);
  }
  // The caller holds the mutex, except in the constructor. Files that can't be opened or hold only
  // bitmaps are left out silently, so a missing standard file is no error.
  void add(std::string const& path) {
    FT_Face const face = getFontFace(path);
    if (!face || !FT_IS_SCALABLE(face)) return;
    m_files.push_back({path, getMenuName(face), getFamily(face), (face->style_flags & FT_STYLE_FLAG_BOLD) != 0,
                       (face->style_flags & FT_STYLE_FLAG_ITALIC) != 0, face->ascender, face->descender, face->height});
  }
};

// FreeType objects belong to one thread at a time.
class OpenFonts {
 public:
  OpenFonts() {
    if (FT_Init_FreeType(&m_library)) m_library = nullptr;
  }
  ~OpenFonts() {
    for (auto const& [path, font] : m_shapers) hb_font_destroy(font);
    if (m_library) FT_Done_FreeType(m_library);  // with its faces
  }

  // Failures are stored as null too, so this thread never tries an unreadable path again, even if
  // the file turns up later.
  FT_Face getFace(std::string const& path) {
    auto const [it, isNew] = m_faces.try_emplace(path, nullptr);
    if (isNew && m_library && FT_New_Face(m_library, path.c_str(), 0, &it->second)) it->second = nullptr;
    return it->second;
  }
  hb_font_t* getShaper(std::string const& path) {
    if (!getFace(path)) return nullptr;
    auto const [it, isNew] = m_shapers.try_emplace(path, nullptr);
    if (isNew) {
      hb_blob_t* const blob = hb_blob_create_from_file(path.c_str());
      hb_face_t* const face = hb_face_create(blob, 0);
      it->second = hb_font_create(face);
      // The font holds its own reference to the face, and the face to the blob; only the local
      // references are given up here.
      hb_face_destroy(face);
      hb_blob_destroy(blob);
    }
    return it->second;
  }

 private:
  FT_Library m_library = nullptr;
  std::map<std::string, FT_Face> m_faces;
  std::map<std::string, hb_font_t*> m_shapers;
};

OpenFonts& getOpenFonts() {
  thread_local OpenFonts fonts;
  return fonts;
}

}

FT_Face getFontFace(std::string const& path) { return getOpenFonts().getFace(path); }
hb_font_t* getFontShaper(std::string const& path) { return getOpenFonts().getShaper(path); }

void registerFontFile(std::string const& path) {
  Registry& registry = getImmortal<Registry>();
  std::scoped_lock const lock(registry.m_mutex);
  registry.add(path);
}

bool findFontFile(std::string const& family, bool bold, bool italic, FontFile* out) {
  Registry& registry = getImmortal<Registry>();
  std::scoped_lock const lock(registry.m_mutex);
  std::vector<FontFile> const& files = registry.m_files;
  auto const isKnown = [&](std::string const& name) {
    return std::any_of(files.begin(), files.end(),
                       [&](FontFile const& file) { return file.menuName == name || file.family == name; });
  };
  // A name that no file bears is replaced by the standard family before the costs are counted.
  std::string const wanted = isKnown(toLower(family)) ? toLower(family) : STANDARD_FAMILY;
  // What a file lacks can be drawn, what it has too much can't be taken away. Another weight of the family lies between.
  auto const cost = [&](FontFile const& file) {
    // The weights rank the faults. A file of the wanted name or family costs at most 34, so a
    // stranger at 100 never beats it. Asked for plain "lato", a bold file of that menu name costs
    // 20 and a plain "lato light" of the family costs 4, so the light one wins.
    return (file.menuName != wanted) * (file.family == wanted ? 4 : 100) + (file.isBold && !bold) * 20 +
           (file.isItalic && !italic) * 10 + (!file.isBold && bold) * 2 + (!file.isItalic && italic);
  };
  // Of equal costs the file registered first wins; the end is returned only for an empty list.
  auto const best = std::min_element(files.begin(), files.end(),
                                     [&](FontFile const& a, FontFile const& b) { return cost(a) < cost(b); });
  if (best == files.end()) return false;
  *out = *best;
  return true;
}
