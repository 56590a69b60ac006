#include "foundation/sorted_collection.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

namespace {
struct Thing {
  int key, id;
};
struct ByKey {
  bool operator()(const Thing& a, const Thing& b) const { return a.key < b.key; }
  bool operator()(const Thing& a, int key) const { return a.key < key; }
  bool operator()(int key, const Thing& a) const { return key < a.key; }
};
using Things = TSortedCollection<std::unique_ptr<Thing>, ByKey>;

std::string Order(const Things& things) {
  std::string order;
  for (auto& thing : things) order += std::to_string(thing->key) + char('a' + thing->id);
  return order;
}
}  // namespace

TEST(SortedCollection, KeepsOrderAndFindsTheVeryItem) {
  Things refusing;
  EXPECT_TRUE(refusing.Insert(std::make_unique<Thing>(5, 0)));
  auto twin = std::make_unique<Thing>(5, 1);
  EXPECT_FALSE(refusing.Insert(std::move(twin)));
  ASSERT_TRUE(twin) << "a refused item stays with the caller";
  EXPECT_EQ(refusing.IndexOf(twin), -1) << "an equal item is not the same one";

  Things things({}, EqualItems::NewestFirst);
  for (int id = 0; id < 6; id++) things.Insert(std::make_unique<Thing>(id % 2 ? 7 : 3, id));
  EXPECT_EQ(Order(things), "3e3c3a7f7d7b");
  EXPECT_EQ(things.IndexOf(things[4].get()), 4);
  EXPECT_EQ(things.Search(7).index, 3);
  EXPECT_EQ(things.Search(5).index, 3);
  EXPECT_FALSE(things.Search(5).found);
  EXPECT_EQ(things.Search(8).index, 6);
}

TEST(SortedCollection, InsertingAllGivesTheListOfSingleInsertions) {
  for (EqualItems equal : {EqualItems::Refuse, EqualItems::NewestFirst, EqualItems::OldestFirst}) {
    Things single({}, equal), together({}, equal);
    int id = 0;
    for (int round = 0; round < 3; round++) {
      std::vector<std::unique_ptr<Thing>> batch;
      for (int i = 0; i < 8; i++, id++) {
        int key = (id * 7 + round) % 5;
        single.Insert(std::make_unique<Thing>(key, id));
        batch.push_back(std::make_unique<Thing>(key, id));
      }
      int before = together.Count();
      together.InsertAll(batch);
      EXPECT_EQ(together.Count() - before + batch.size(), 8u) << "nothing is lost";
      EXPECT_EQ(Order(together), Order(single)) << static_cast<int>(equal) << " round " << round;
    }
  }
}
