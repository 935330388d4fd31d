#include "basalt/Containers.h"

#include <gtest/gtest.h>

namespace {

struct Item {
  explicit Item(int* alive, int id = 0) : m_alive(alive), m_id(id) { ++*m_alive; }
  Item(Item const& o) : Item(o.m_alive, o.m_id) {}
  virtual ~Item() { --*m_alive; }
  int* m_alive;
  int m_id;
};
struct SpecialItem : Item {
  using Item::Item;
};

TEST(Arr, holdsCArraysBoolsAndOwners) {
  Arr<double[2]> points;
  double const p[2] = {1, 2};
  for (int i = 0; i < 100; ++i) points.append(p)[0] = i;
  points.append(points[7]);  // an element of the array itself, over a growth
  EXPECT_EQ(points.find(points[100]), 7);
  points.insert(0, points[50]);
  EXPECT_EQ(points[0][0], 50);
  double(*raw)[2] = points.data();
  EXPECT_EQ(raw[8][0], 7);
  EXPECT_EQ(points.extend()[1], 0);

  Arr<bool> flags(3);
  bool& flag = flags[1];
  flag = true;
  EXPECT_EQ(flags.find(true), 1);

  int alive = 0;
  Arr<Owner<Item>> owners;
  owners.append(Owner<Item>(new Item(&alive)));
  owners.insert(0, Owner<Item>(new SpecialItem(&alive)));
  owners.remove(1);
  EXPECT_EQ(alive, 1);
  owners.clear();
  EXPECT_EQ(alive, 0);

  Arr<Arr<int>> rows(2);
  rows[1].append(5);
  Arr<Arr<int>> const copy = rows;
  Arr<Arr<int>> const moved = std::move(rows);
  EXPECT_EQ(copy[1][0], moved[1][0]);
  EXPECT_TRUE(rows.empty());
}

TEST(Arr, appendsItself) {
  Arr<int> numbers;
  for (int i : {1, 2, 3}) numbers.append(i);
  numbers.appendAll(numbers);
  numbers.removeRange(1, 3);
  ASSERT_EQ(numbers.size(), 3);
  EXPECT_EQ(numbers[0] * 100 + numbers[1] * 10 + numbers[2], 123);
}

TEST(Owner, refusesASecondOwner) {
  int alive = 0;
  Owner<Item> a(new Item(&alive, 1));
  EXPECT_THROW(a.reset(a.get()), DualOwnership);
  EXPECT_EQ(a->m_id, 1);
  Owner<Item>& same = a;
  a = std::move(same);
  EXPECT_EQ(a->m_id, 1);

  // A second owner of the same object gives it up before the first one refuses it: nothing is deleted twice.
  Owner<Item> b(a.get());
  EXPECT_THROW(a = std::move(b), DualOwnership);
  EXPECT_FALSE(b);
  EXPECT_EQ(alive, 1);

  a = Owner<SpecialItem>(new SpecialItem(&alive, 2));
  EXPECT_EQ(a->m_id, 2);
  EXPECT_EQ(alive, 1);
  a.reset();
  a.reset();
  EXPECT_EQ(alive, 0);
}

TEST(OwnerArr, keepsTakesAndDeletes) {
  int alive = 0;
  {
    OwnerArr<Item> items;
    for (int id = 0; id < 5; ++id) items.append(new Item(&alive, id));
    EXPECT_THROW(items.set(1, items[1]), DualOwnership);
    items.set(1, new Item(&alive, 10));
    Owner<Item> const released(items.release(2));
    Owner<Item> const taken(items.take(0));
    items.remove(2);
    ASSERT_EQ(items.size(), 3);
    EXPECT_EQ(items[0]->m_id, 10);
    EXPECT_EQ(items[1], nullptr);
    EXPECT_EQ(items[2]->m_id, 4);
    EXPECT_EQ(&(&items.slot(0))[2], &items.slot(2));
    items.resize(1);
    EXPECT_EQ(alive, 3);
  }
  EXPECT_EQ(alive, 0);
}

TEST(RefPtr, lastReferenceDeletes) {
  struct Node : Counted {
    explicit Node(int* alive) : m_item(alive) {}
    Item m_item;
  };
  int alive = 0;
  RefPtr<Node> a(new Node(&alive));
  RefPtr<Node> b = a;
  EXPECT_EQ(a->getRefCount(), 2);
  a = nullptr;
  EXPECT_EQ(Node(*b).getRefCount(), 0);
  EXPECT_EQ(alive, 1);
  b = RefPtr<Node>();
  EXPECT_EQ(alive, 0);
}

}
