// Font files: those that text may use, and their opened faces.
#pragma once

#include <string>

struct FT_FaceRec_;  // of FreeType and HarfBuzz, which only the sources for text include
struct hb_font_t;

struct FontFile {
  std::string path;
  // In lower case. Menus may list each weight by itself, as "lato light", while the family is "lato" for all.
  std::string menuName, family;
  bool isBold = false, isItalic = false;
  int ascender = 0, descender = 0, height = 0;  // in units of the file
};

// The file for a name in menus, else for a family, else for the standard one; false when there is none at all. The file
// may be less bold or italic than asked for, but not more.
bool findFontFile(std::string const& family, bool bold, bool italic, FontFile* out);
void registerFontFile(std::string const& path);

// Of this thread, and kept for it. Null: the file can't be read.
FT_FaceRec_* getFontFace(std::string const& path);
hb_font_t* getFontShaper(std::string const& path);
