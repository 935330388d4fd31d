// Names of files, and the folders for temporary ones and logs.
#pragma once

#include "basalt/system/AString.h"

struct AutoName {
  // A folder that belongs to this process alone and that no other user can enter. Made on first use, removed with all
  // that is left in it when the process ends. Empty when none can be made.
  static AString tempDirectory();

  // Where logs go: the temporary folder until the host sets another.
  static AString journalDirectory();
  static void setJournalDirectory(AString const& dir);
};

struct FileUtil {
  // A new name that nobody can guess, in a folder that should belong to the process alone; the file itself isn't made.
  // Empty for an empty folder.
  static AString GenerateNameForNewTempFile(AString const& dir, char const* prefix);

  // The extension comes with its dot. `unsplit` puts one where it is missing.
  static void Split(AString const& path, AString* dir, AString* name, AString* ext);
  static AString unsplit(AString const& dir, AString const& name, char const* ext);

  // A missing file is no error.
  static void deleteFile(AString const& path);
};
