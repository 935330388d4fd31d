/*
 * Writes, reads and deletes real files, takes paths apart and checks the folder for temporary
 * files. The helpers get fresh names from that folder, write a text in one go and read it back, so
 * a test can compare whole contents. The last test runs a second process to see that the folder
 * vanishes when its process ends.
 */
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "basalt/system/AFile.h"
#include "basalt/system/FileNames.h"

namespace {

AString makeName() { return FileUtil::GenerateNameForNewTempFile(AutoName::tempDirectory(), "files test"); }

// Returns void because ASSERT_EQ needs it; a failed open leaves only this helper, and the test
// goes on.
void writeFile(AString const& path, AFile::Mode mode, std::string const& text) {
  AFile file;
  ASSERT_EQ(file.open(path, mode), ERR_SUCCESS);
  EXPECT_EQ(file.write(text.data(), text.size()), ERR_SUCCESS);
  EXPECT_EQ(file.close(), ERR_SUCCESS);
}

std::string readFile(AString const& path) {
  AFile file;
  // Any failure to open counts as missing. Texts longer than the 100 characters below would fail
  // the length check.
  if (file.open(path, AFile::READ)) return "missing";
  std::string text(100, ' ');
  EXPECT_EQ(static_cast<int64_t>(file.read(text.data(), text.size())), file.getLength());
  return text.substr(0, file.getLength());
}

TEST(AFile, readsCreatesAndAppends) {
  AString const path = makeName();
  EXPECT_EQ(readFile(path), "missing");
  writeFile(path, AFile::CREATE, "an older, longer text");
  // The length is given because a 0 byte would end the literal, and the shorter text shows that
  // CREATE empties the file.
  writeFile(path, AFile::CREATE, std::string("a\0b\r\n", 5));
  writeFile(path, AFile::APPEND, "c");
  EXPECT_EQ(readFile(path), std::string("a\0b\r\nc", 6));
  FileUtil::deleteFile(path);
  FileUtil::deleteFile(path);
  EXPECT_EQ(readFile(path), "missing");
}

TEST(AFile, tellsFailures) {
  AFile file;
  char buffer[4];
  EXPECT_NE(file.write("abc", 3), ERR_SUCCESS);
  EXPECT_EQ(file.read(buffer, 4), 0u);
  EXPECT_EQ(file.getLength(), -1);
  // Linux lets a directory be opened for reading, so refusing it takes a check of its own.
  EXPECT_NE(file.open(AutoName::tempDirectory(), AFile::READ), ERR_SUCCESS);
  EXPECT_NE(file.open("/missing/file", AFile::CREATE), ERR_SUCCESS);
  EXPECT_FALSE(file.isOpen());

  // The disk is full, which shows only when the buffer is written.
  ASSERT_EQ(file.open("/dev/full", AFile::CREATE), ERR_SUCCESS);
  EXPECT_EQ(file.write("abc", 3), ERR_SUCCESS);
  EXPECT_NE(file.close(), ERR_SUCCESS);
  EXPECT_FALSE(file.isOpen());
}

TEST(FileUtil, splitsAndJoinsPaths) {
  struct Case {
    // Only the last dot of the name starts the extension; dots in the folder do not count.
    char const *path, *dir, *name, *ext;
  } const cases[] = {
      {"/a/b.c/model.v2.log", "/a/b.c", "model.v2", ".log"},
      {"/model", "/", "model", ""},
      {"model.log", "", "model", ".log"},
  };
  for (Case const& c : cases) {
    AString dir, name, ext;
    FileUtil::Split(c.path, &dir, &name, &ext);
    EXPECT_EQ(dir, c.dir);
    EXPECT_EQ(name, c.name);
    EXPECT_EQ(ext, c.ext);
    EXPECT_EQ(FileUtil::unsplit(dir, name, ext.c_str()), c.path);
  }
  EXPECT_EQ(FileUtil::unsplit("/logs/", "a.b", "log"), "/logs/a.b.log");
}

TEST(AutoName, temporaryFolderIsClosedToOthers) {
  struct stat status;
  // lstat does not follow links, so a link in the folder's place would fail.
  ASSERT_EQ(lstat(AutoName::tempDirectory().c_str(), &status), 0);
  EXPECT_TRUE(S_ISDIR(status.st_mode));
  EXPECT_EQ(status.st_mode & 0777, 0700u);
  EXPECT_FALSE(makeName() == makeName());
  EXPECT_TRUE(FileUtil::GenerateNameForNewTempFile("", "x").isEmpty());

  AutoName::setJournalDirectory("/logs");
  EXPECT_EQ(AutoName::journalDirectory(), "/logs");
  AutoName::setJournalDirectory("");
  EXPECT_EQ(AutoName::journalDirectory(), AutoName::tempDirectory());
}

TEST(AutoName, temporaryFolderGoesWithTheProcess) {
  // The process under test starts afresh and comes here again: it must find the parent's folder.
  if (!std::getenv("BASALT_TEST_PARENT")) {
    setenv("BASALT_TEST_PARENT", makeName().c_str(), 1);
    std::filesystem::create_directory(std::getenv("BASALT_TEST_PARENT"));
  }
  char const* const parent = std::getenv("BASALT_TEST_PARENT");
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  auto const leaveFileAndExit = [&] {
    setenv("TMPDIR", parent, 1);
    writeFile(makeName(), AFile::CREATE, "left behind");
    // An empty folder here would mean that the file went elsewhere, and the check after the exit
    // would prove nothing. std::exit also runs exit handlers and static destructors, which a quick
    // exit would skip.
    std::exit(std::filesystem::is_empty(parent) ? 1 : 0);
  };
  EXPECT_EXIT(leaveFileAndExit(), testing::ExitedWithCode(0), "");
  EXPECT_TRUE(std::filesystem::is_empty(parent));
}

}
