/*
 * Stores a Body with fields of many kinds, loads it again and compares, through memory, files and
 * copies. The classes come first, then their field tables, which tell the archive what to store,
 * then helpers that build, store, load and correct the checksum. Other tests turn to refusals:
 * double ownership, numbers that aren't finite, exhausted memory and damaged bytes. The replaced
 * operator new lets a chosen allocation fail.
 */
#include "basalt/objects/Archive.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <new>
#include <random>

#include "basalt/Utilities.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Crc32.h"

// The allocation after so many fails. All forms of new that share a delete must be replaced together; inlined, they would look
// mismatched to the compiler.
static thread_local int64_t s_allocationsLeft = INT64_MAX;

// The count passes 0 once, so a single allocation on this thread fails and the ones after it
// succeed again. The throwing form goes through this one, so both share the count, and both take
// memory from malloc, which the delete forms hand to free.
[[gnu::noinline]] void* operator new(size_t size, std::nothrow_t const&) noexcept {
  return s_allocationsLeft-- == 0 ? nullptr : std::malloc(size);
}
[[gnu::noinline]] void* operator new(size_t size) {
  if (void* const p = operator new(size, std::nothrow)) return p;
  throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* p) noexcept { std::free(p); }
[[gnu::noinline]] void operator delete(void* p, size_t) noexcept { std::free(p); }

namespace {
enum class Kind : int8_t { NONE, SOME };

struct Point {
  A_RUNTIME_PLAIN(Point)
  double m_uv[2][2] = {};
  bool operator<(Point const& o) const { return m_uv[0][0] < o.m_uv[0][0]; }
};

class Part : public AObject {
  A_RUNTIME(Part, AObject)
  int m_tag = -1;
  // Doesn't own its target; makeBody points it at the holder or at a part elsewhere in the same
  // body.
  Part* m_owner = nullptr;
};

// The destructor takes the chain apart in a loop: it moves the rest of the chain from the first
// link to this body and then deletes that link, whose own chain is empty by now. Left to the
// links, the deletions would nest once per link, 100000 deep in longChainsOfOwners.
class Body : public Part {
  A_RUNTIME(Body, Part)
  ~Body() override {
    while (m_chain) delete std::exchange(m_chain, std::exchange(m_chain->m_chain, nullptr));
  }

  bool m_isOpen = false;
  Kind m_kind = Kind::NONE;
  int64_t m_id = 0;
  double m_size = 0;
  AString m_name;
  Point m_point;
  Part* m_sides[2] = {nullptr, nullptr};
  Arr<bool> m_flags;
  Arr<double[3]> m_vertices;
  Arr<Arr<Point>> m_loops;
  BoundedArr<int, 3> m_few;
  Owner<Part> m_first;
  OwnerArr<Part> m_parts;
  Arr<Owner<Part>> m_others;
  crs::Map<int, Point> m_byTag;
  crs::Set<int> m_tags;
  crs::SlowCompactSet<Point> m_sorted;
  // Owned although it's a plain pointer, so the table must say so by A_FIELD_OWNED; F would enter
  // it as a mere reference.
  Body* m_chain = nullptr;
};

class Branch;
// Holds its own subclass by value, which is why Branch is declared first and completed later. A
// Branch inherits m_branches, so trees can nest.
class Tree : public AObject {
  A_RUNTIME(Tree, AObject)
  Arr<Branch> m_branches;
};

class Branch : public Tree {
  A_RUNTIME(Branch, Tree)
  int m_tag = -1;
};

#define F(MEMBER) A_FIELD(Body, MEMBER)
}
A_CLASS(Tree, ADDTable{8, 0, {A_FIELD(Tree, m_branches)}})
A_CLASS(Branch, ADDTable{8, 0, {A_FIELD(Branch, m_tag)}})
A_CLASS(Point, ADDTable{8, 0, {A_FIELD(Point, m_uv)}})
A_CLASS(Part, ADDTable{8, 0, {A_FIELD(Part, m_tag), A_FIELD(Part, m_owner)}})
A_CLASS(Body, ADDTable{8,
                       2,
                       {F(m_isOpen), F(m_kind), F(m_id), F(m_size), F(m_name), F(m_point), F(m_sides), F(m_flags),
                        F(m_vertices), F(m_loops), F(m_few), F(m_first), F(m_parts), F(m_others), F(m_byTag), F(m_tags),
                        F(m_sorted), A_FIELD_OWNED(Body, m_chain)}})

namespace {
Point makePoint(double u) {
  Point point;
  point.m_uv[0][0] = u;
  point.m_uv[1][1] = -u;
  return point;
}

Part* makePart(int tag, Part* owner) {
  Part* part = new Part;
  part->m_tag = tag;
  part->m_owner = owner;
  return part;
}

// Something in every field, pointers back to owners, across and to nowhere.
Owner<Body> makeBody() {
  Owner<Body> body(new Body);
  body->m_tag = 7;
  body->m_isOpen = true;
  body->m_kind = Kind::SOME;
  body->m_id = 1LL << 40;
  body->m_size = 0.1;
  body->m_name = "caf\u00e9";
  body->m_point = makePoint(3);
  for (bool flag : {true, false, true}) body->m_flags.append(flag);
  double const vertex[3] = {1, 2, 3};
  body->m_vertices.append(vertex);
  body->m_loops.resize(2);
  body->m_loops[1].append(makePoint(4));
  body->m_few = {5, 6};
  body->m_first.reset(makePart(1, body.get()));
  body->m_parts.append(makePart(2, body->m_first.get()));
  body->m_parts.append(nullptr);
  // An Owner of Part that holds a Body: loading must create the class that was stored, not the one
  // declared. m_sides[1] then points across to it.
  body->m_others.append(Owner<Part>(new Body));
  body->m_others[0]->m_owner = body->m_parts[0];
  body->m_sides[1] = body->m_others[0].get();
  body->m_byTag[-3] = makePoint(5);
  body->m_byTag[8] = makePoint(6);
  body->m_tags = {4, 2};
  body->m_sorted.insert(makePoint(9));
  body->m_sorted.insert(makePoint(8));
  return body;
}

std::vector<uint8_t> storeBody(Body const& body) {
  std::vector<uint8_t> bytes;
  EXPECT_EQ(ERR_SUCCESS, storeObject(&body, Body::s_GetARunTimeClass(), &bytes));
  return bytes;
}

// Asks for Part, so a Body has to pass as a class derived from it. Success and a created object
// must go together; after a failure the result is empty.
Owner<Body> loadBody(std::vector<uint8_t> const& bytes) {
  void* object = nullptr;
  Err const err = loadObject(bytes, Part::s_GetARunTimeClass(), &object);
  EXPECT_EQ(err == ERR_SUCCESS, object != nullptr);
  return Owner<Body>(static_cast<Body*>(object));
}

// The last four bytes hold the sum of those before them. Changed bytes need a new sum, or the
// checksum would refuse them before the rest of the loader gets to see them.
void correctSum(std::vector<uint8_t>& bytes) {
  uint32_t const sum = crc32(bytes.data(), bytes.size() - 4);
  std::memcpy(&bytes[bytes.size() - 4], &sum, 4);
}
}

// With another one no stored file could be read any more.
TEST(Archive, theChecksumStaysTheSame) {
  uint8_t const digits[] = {'1', '2', '3', '4', '5', '6', '7', '8', '9'};
  EXPECT_EQ(crc32(digits, sizeof(digits)), 0xCBF43926u);
}

TEST(Archive, everyFieldComesBack) {
  Owner<Body> const body = makeBody();
  std::vector<uint8_t> const bytes = storeBody(*body);
  Owner<Body> const loaded = loadBody(bytes);
  ASSERT_TRUE(loaded);
  EXPECT_TRUE(areObjectsSame(*body, *loaded, Part::s_GetARunTimeClass(), 0));
  EXPECT_EQ(bytes, storeBody(*loaded));

  EXPECT_EQ(loaded.get(), loaded->m_first->m_owner);
  EXPECT_EQ(loaded->m_others[0].get(), loaded->m_sides[1]);
  EXPECT_EQ(nullptr, loaded->m_sides[0]);
  EXPECT_EQ(4, loaded->m_loops[1][0].m_uv[0][0]);
  EXPECT_EQ(2, loaded->m_few.size());
  EXPECT_EQ(5, loaded->m_byTag[-3].m_uv[0][0]);
}

TEST(Archive, aBaseMayHoldWhatDerivesFromIt) {
  Branch trunk;
  trunk.m_branches.extend().m_tag = 3;
  std::vector<uint8_t> bytes;
  ASSERT_EQ(ERR_SUCCESS, storeObject(&trunk, Branch::s_GetARunTimeClass(), &bytes));
  void* object = nullptr;
  ASSERT_EQ(ERR_SUCCESS, loadObject(bytes, Branch::s_GetARunTimeClass(), &object));
  Owner<Branch> const loaded(static_cast<Branch*>(object));
  EXPECT_TRUE(areObjectsSame(trunk, *loaded, Branch::s_GetARunTimeClass(), 0));
}

TEST(Archive, filesHoldOneObject) {
  AString const path = FileUtil::GenerateNameForNewTempFile(AutoName::tempDirectory(), "model");
  Owner<Body> const body = makeBody();
  AFile file;
  ASSERT_EQ(ERR_SUCCESS, file.open(path, AFile::CREATE));
  {
    MyArchive archive(file, MyArchive::store);
    StdSerializer serializer(archive);
    EXPECT_EQ(ERR_SUCCESS, AArchive(serializer).StoreModel(body.get(), Body::s_GetARunTimeClass()));
    EXPECT_EQ(nullptr, serializer.load(Part::s_GetARunTimeClass()));
  }
  ASSERT_EQ(ERR_SUCCESS, file.close());

  for (ARuntimeClass const* expected : {Part::s_GetARunTimeClass(), Point::s_GetARunTimeClass()}) {
    ASSERT_EQ(ERR_SUCCESS, file.open(path, AFile::READ));
    MyArchive archive(file, MyArchive::load, 16);
    Owner<AObject> const loaded(StdSerializer(archive).load(expected));
    EXPECT_EQ(file.close(), ERR_SUCCESS);
    ASSERT_EQ(expected == Part::s_GetARunTimeClass(), bool(loaded));
    EXPECT_TRUE(!loaded || areObjectsSame(*body, *loaded, Body::s_GetARunTimeClass(), 0));
  }
  FileUtil::deleteFile(path);
}

TEST(Archive, whatCannotBeReadBackIsNotStored) {
  Body twice;
  Part* part = makePart(1, nullptr);
  twice.m_parts.append(part);
  // One part with two owners can't be restored, so storing and copying fail and the output keeps
  // its single byte.
  twice.m_parts.append(part);
  std::vector<uint8_t> bytes{1};
  EXPECT_EQ(ERR_FAILURE, storeObject(&twice, Body::s_GetARunTimeClass(), &bytes));
  EXPECT_EQ(1u, bytes.size());
  EXPECT_EQ(nullptr, copyObject(&twice));
  // Gives up the second ownership, since the destructor would otherwise delete the part twice.
  twice.m_parts.release(1);

  Owner<Body> const body = makeBody();
  for (double const number : {HUGE_VAL, -HUGE_VAL, std::nan("")}) {
    body->m_byTag[8].m_uv[1][0] = number;
    EXPECT_EQ(ERR_FAILURE, storeObject(body.get(), Body::s_GetARunTimeClass(), &bytes));
  }
}

TEST(Archive, numbersThatArentFiniteAreRefused) {
  Owner<Body> const body = makeBody();
  std::vector<uint8_t> bytes = storeBody(*body);
  uint8_t const infinity[] = {0, 0, 0, 0, 0, 0, 0xF0, 0x7F};
  // Finds the bytes of 0.1 in the file instead of relying on an offset that moves with the format.
  auto const size = std::search(bytes.begin(), bytes.end(), reinterpret_cast<uint8_t const*>(&body->m_size),
                                reinterpret_cast<uint8_t const*>(&body->m_size + 1));
  ASSERT_NE(size, bytes.end());
  std::copy_n(infinity, sizeof infinity, size);
  correctSum(bytes);
  EXPECT_FALSE(loadBody(bytes));
}

TEST(Archive, longChainsOfOwners) {
  Owner<Body> const body = makeBody();
  Body* last = body.get();
  // Each link is owned by the one before and points back to it. A recursion per link in storing,
  // loading or comparing would go 100000 calls deep.
  for (int i = 0; i < 100000; ++i) {
    last->m_chain = new Body;
    last->m_chain->m_owner = last;
    last = last->m_chain;
  }
  Owner<Body> const loaded = loadBody(storeBody(*body));
  ASSERT_TRUE(loaded);
  EXPECT_TRUE(areObjectsSame(*body, *loaded, Body::s_GetARunTimeClass(), 0));
}

TEST(Archive, loadingFailsWhereMemoryEnds) {
  std::vector<uint8_t> const bytes = storeBody(*makeBody());
  DbgReportCapture reports;
  Owner<Body> loaded;
  int numFailures = 0;
  // Lets allocation 0 fail, then 1, then 2, until a load gets by without reaching the limit.
  // loadBody checks each time that an error leaves no object. The limit is lifted straight after
  // the call, so the test's own allocations aren't hit.
  for (; !loaded; ++numFailures) {
    s_allocationsLeft = numFailures;
    loaded = loadBody(bytes);
    s_allocationsLeft = INT64_MAX;
  }
  EXPECT_GT(numFailures, 50);
}

TEST(Archive, copies) {
  Owner<Body> const body = makeBody();
  Part outside;
  body->m_sides[0] = &outside;
  // Pointers to targets inside the body are redirected to their copies, while one that leads
  // outside keeps its target.
  Owner<Body> const copy(static_cast<Body*>(copyObject(body.get())));
  ASSERT_TRUE(copy);
  EXPECT_EQ(&outside, copy->m_sides[0]);
  EXPECT_EQ(copy->m_others[0].get(), copy->m_sides[1]);
  EXPECT_EQ(copy.get(), copy->m_first->m_owner);
  EXPECT_EQ(nullptr, copyObject(nullptr));

  struct Change {
    char const* name;
    void (*apply)(Body&);
  } const changes[] = {
      {"number", [](Body& b) { b.m_size += 1e-3; }},
      {"text", [](Body& b) { b.m_name = "x"; }},
      {"element", [](Body& b) { b.m_loops[1][0] = makePoint(5); }},
      {"count", [](Body& b) { b.m_flags.clear(); }},
      {"base class", [](Body& b) { b.m_tag = 8; }},
      {"part", [](Body& b) { b.m_parts[0]->m_tag = 3; }},
      {"less parts", [](Body& b) { b.m_first.reset(); }},
      {"target inside", [](Body& b) { b.m_sides[1] = b.m_first.get(); }},
      {"target outside", [](Body& b) { b.m_sides[0] = nullptr; }},
  };
  EXPECT_TRUE(areObjectsSame(*body, *copy, Body::s_GetARunTimeClass(), 1e-9));
  // Both are Parts, but one of them is a Body, and objects of different classes aren't the same.
  EXPECT_FALSE(areObjectsSame(*body, *body->m_first, Part::s_GetARunTimeClass(), 1e-9));
  copy->m_size += 1e-3;
  EXPECT_TRUE(areObjectsSame(*body, *copy, Body::s_GetARunTimeClass(), 1e-2));
  // Each change goes to a fresh copy, so a difference that is missed can't hide behind an earlier
  // one.
  for (Change const& change : changes) {
    SCOPED_TRACE(change.name);
    Owner<Body> const changed(static_cast<Body*>(copyObject(body.get())));
    change.apply(*changed);
    EXPECT_FALSE(areObjectsSame(*body, *changed, Body::s_GetARunTimeClass(), 1e-9));
  }
}

TEST(Archive, memoryUsage) {
  Body body;
  ARuntimeClass const* cls = Body::s_GetARunTimeClass();
  size_t const empty = accumulateObjectMemoryUsage(&body, cls);
  EXPECT_EQ(sizeof(Body), empty);
  body.m_vertices.resize(10);
  body.m_first.reset(new Part);
  // The vertices add 10 * 24 = 240 bytes, and the owned part adds its own size.
  EXPECT_EQ(empty + 10 * sizeof(double[3]) + sizeof(Part), accumulateObjectMemoryUsage(&body, cls));
}

TEST(Archive, damagedFilesAreRefusedOrRead) {
  Owner<Body> const body = makeBody();
  std::vector<uint8_t> const bytes = storeBody(*body);
  EXPECT_FALSE(loadBody({}));
  {
    DbgReportCapture reports;
    std::vector<uint8_t> damaged = bytes;
    damaged[damaged.size() / 2] ^= 1;
    EXPECT_FALSE(loadBody(damaged));
    EXPECT_EQ(1, reports.get().size());
    EXPECT_EQ(8, reports.get()[0].severity);
  }
  std::mt19937 random(1);
  auto below = [&](size_t n) { return random() % n; };
  int read = 0;
  for (int i = 0; i < 100000; ++i) {
    std::vector<uint8_t> damaged = bytes;
    // Every fourth file is cut short but keeps at least 4 bytes, the room correctSum needs for the
    // sum. Then 0 to 3 bytes change, about half of them to values below 8. As the sum is
    // corrected, the loader itself must cope with the damage.
    if (i % 4 == 0) damaged.resize(4 + below(bytes.size() - 4));
    for (size_t changes = below(4); changes > 0; --changes) {
      size_t const at = below(damaged.size());
      if (below(2))
        damaged[at] = static_cast<uint8_t>(random());
      else
        damaged[at] = below(8);
    }
    correctSum(damaged);
    read += bool(loadBody(damaged));
  }
  EXPECT_GT(read, 1000);  // the checksum was not all that stopped them
}
