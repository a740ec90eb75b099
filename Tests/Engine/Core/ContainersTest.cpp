/*
 * Tests arrays, maps, sets, queues, variants, tuples and function objects, with their sorting and
 * untyped access. The larger tests apply one random sequence of operations to a container and to a
 * standard one as model, then compare the two. FTracked is the element that finds faults of
 * lifetime: it owns memory and keeps a global count, which has to be 0 when all containers of a
 * test are gone. That is why many tests put their containers into an inner block and check the
 * count after it. Further tests use small inputs with results worked out by hand.
 */
#include "Algo/Sort.h"
#include "Algo/TopologicalSort.h"
#include "Containers/ArrayView.h"
#include "Containers/Deque.h"
#include "Containers/Map.h"
#include "Containers/Queue.h"
#include "Containers/SparseArray.h"
#include "Misc/TVariant.h"
#include "Templates/Function.h"
#include "SeedOf.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>
#include <string>
#include <thread>
#include <vector>

namespace
{
	/** Counts how many of its kind live, and owns memory, so that the sanitizer sees every slip. */
	struct FTracked
	{
		// Shared by all tests, so an element leaked in one also upsets the count in those after
		// it.
		static inline int32 NumAlive = 0;
		// Not explicit, so that plain integers can be handed to the containers.
		FTracked(int32 InValue = 0)
			: Value(new int32(InValue))
		{
			++NumAlive;
		}
		// Goes through the other constructor, so the copy gets memory of its own and is counted.
		// As copying is declared, there are no implicit moves: moving an element copies it.
		FTracked(const FTracked& Other)
			: FTracked(*Other.Value)
		{}
		// Writes into the memory it already has, so the target must be a living object; raw memory
		// would give a wild pointer here.
		FTracked& operator=(const FTracked& Other)
		{
			*Value = *Other.Value;
			return *this;
		}
		~FTracked()
		{
			delete Value;
			--NumAlive;
		}
		bool operator==(const FTracked& Other) const { return *Value == *Other.Value; }
		bool operator<(const FTracked& Other) const { return *Value < *Other.Value; }
		// The values 4 to 7 all hash to 1, for example, so a look-up has to compare keys as well.
		friend uint32 GetTypeHash(const FTracked& Tracked) { return uint32(*Tracked.Value) / 4; } // collides on purpose
		int32* Value;
	};

	// Does 3000 random steps on an array and a vector alike. The sizes are compared after each
	// step, the elements at the end. Stops at the first difference in size, since later indices
	// might no longer be valid in both.
	template<typename ArrayType> void CompareWithVector(uint32 Seed)
	{
		std::mt19937 Random(SeedOf(Seed));
		ArrayType Array;
		std::vector<int32> Model;
		for (int32 Step = 0; Step < 3000; ++Step)
		{
			const int32 Value = int32(Random() % 50);
			// A valid index, or 0 for an empty model, where only the insertion uses it without
			// asking first.
			const int32 Index = Model.empty() ? 0 : int32(Random() % Model.size());
			switch (Random() % 11)
			{
			case 0:
			case 1:
			case 2:
				Array.Add(Value);
				Model.push_back(Value);
				break;
			case 3:
				Array.Insert(FTracked(Value), Index);
				Model.insert(Model.begin() + Index, Value);
				break;
			case 4:
				if (!Model.empty())
				{
					Array.RemoveAt(Index);
					Model.erase(Model.begin() + Index);
				}
				break;
			case 5:
				if (!Model.empty())
				{
					Array.RemoveAtSwap(Index);
					// The last element fills the gap. If Index is the last one, it is assigned to
					// itself and then dropped.
					Model[Index] = Model.back();
					Model.pop_back();
				}
				break;
			// Removes all equal elements and returns their number, like std::erase.
			case 6: EXPECT_EQ(Array.Remove(Value), int32(std::erase(Model, Value))); break;
			case 7:
				if (!Model.empty())
				{
					// The argument lies in the array itself, so growing must not free the old
					// memory before the element is copied.
					Array.Add(Array[Index]);
					Model.push_back(Model[Index]);
				}
				break;
			case 8:
			{
				// Covers copying and move assignment in one step; the contents stay the same.
				ArrayType Copy(Array);
				Array = MoveTemp(Copy);
				break;
			}
			case 9:
				// Shortening destroys the elements at the end, and keeps the array from growing
				// without limit.
				if (Array.Num() > 20)
				{
					Array.SetNum(10);
					Model.resize(10);
				}
				break;
			case 10:
				if (!Model.empty())
				{
					// Harder than adding: the element that is the source is itself shifted by the
					// insertion.
					Array.Insert(Array[Index], 0);
					Model.insert(Model.begin(), int32(Model[Index]));
				}
				break;
			}
			ASSERT_EQ(Array.Num(), int32(Model.size()));
		}
		for (int32 Index = 0; Index < Array.Num(); ++Index)
			EXPECT_EQ(*Array[Index].Value, Model[Index]);
	}
}

TEST(Containers, ArrayBehavesLikeAVector)
{
	CompareWithVector<TArray<FTracked>>(1);
	// With room for 8 elements inside the object, the array also has to change between inline and
	// heap memory.
	CompareWithVector<TArray<FTracked, TInlineAllocator<8>>>(2);
	CompareWithVector<TArray64<FTracked>>(3);
	EXPECT_EQ(FTracked::NumAlive, 0);
}

TEST(Containers, ArrayKeepsOrderOrMemoryAsAsked)
{
	TArray<int32> Array = { 0, 1, 2, 3, 4, 5 };
	Array.RemoveAt(1);
	EXPECT_EQ(Array, (TArray<int32>{ 0, 2, 3, 4, 5 }));
	// Takes out 0 and 2 and fills the two places with the last two elements, 4 and 5; the 3 stays
	// where it is.
	Array.RemoveAtSwap(0, 2);
	EXPECT_EQ(Array, (TArray<int32>{ 4, 5, 3 }));
	// 5 is already there at index 1. 7 is new and goes to index 3, and both are then removed as
	// greater than 4.
	EXPECT_EQ(Array.AddUnique(5), 1);
	EXPECT_EQ(Array.AddUnique(7), 3);
	EXPECT_EQ(Array.RemoveAll([](int32 Value) { return Value > 4; }), 2);

	Array.Reserve(100);
	// Reset keeps the memory for reuse, Empty gives it back.
	Array.Reset();
	EXPECT_EQ(Array.Max(), 100);
	Array.Empty();
	EXPECT_EQ(Array.Max(), 0);

	Array.Append({ 1, 2 });
	// The array is its own source in both calls. Appending gives 1, 2, 1, 2; inserting its first
	// two elements at index 1 then moves the very elements that are being copied.
	Array.Append(Array);
	Array.Insert(Array.GetData(), 2, 1);
	EXPECT_EQ(Array, (TArray<int32>{ 1, 1, 2, 2, 1, 2 }));
	// Only two elements are left from index 4 on, so the 100 is cut down.
	EXPECT_EQ(TConstArrayView<int32>(Array).Mid(4, 100).Num(), 2);

	EXPECT_DEATH(Array[6], "index 6");
	// Index 5 is valid, but two elements from there reach past the end.
	EXPECT_DEATH(Array.RemoveAt(5, 2), "outside");
	EXPECT_DEATH(Array.SetNum(-1), "-1 elements");
}

TEST(Containers, SortSurvivesCarelessComparators)
{
	std::mt19937 Random(SeedOf(4));
	auto IsLess = [](int32 A, int32 B) { return A < B; };
	// The second comparator calls equal elements less than each other, the third contradicts
	// itself from call to call. std::sort has undefined behaviour with such comparators, so the
	// model is sorted without them.
	auto IsLessOrEqual = [](int32 A, int32 B) { return A <= B; };
	auto IsAnything = [&Random](int32, int32) { return Random() % 2 == 0; };
	for (int32 Num : { 0, 1, 2, 3, 24, 25, 100, 5000 })
	{
		// Random, rising, falling and all equal.
		for (int32 Kind = 0; Kind < 4; ++Kind)
		{
			TArray<int32> Array;
			for (int32 Index = 0; Index < Num; ++Index)
				Array.Add(Kind == 0 ? int32(Random() % 1000) : Kind == 1 ? Index : Kind == 2 ? -Index : 7);
			std::vector<int32> Expected(Array.begin(), Array.end());
			std::sort(Expected.begin(), Expected.end());

			TArray<int32> Sorted = Array;
			Sorted.Sort(IsLess);
			EXPECT_EQ(Sorted, TArray<int32>(Expected.data(), Num));

			// Some order comes out, and every element once.
			for (int32 Careless = 0; Careless < 3; ++Careless)
			{
				Sorted = Array;
				if (Careless == 0)
					Sorted.Sort(IsLessOrEqual);
				else if (Careless == 1)
					Sorted.Sort(IsAnything);
				else
					Sorted.StableSort(IsAnything);
				// A proper sort afterwards makes the result comparable, and any element lost or
				// doubled by the careless one shows up.
				Sorted.Sort();
				EXPECT_EQ(Sorted, TArray<int32>(Expected.data(), Num));
			}
		}
	}
}

TEST(Containers, StableSortKeepsEqualsInOrder)
{
	std::mt19937 Random(SeedOf(5));
	// The key is what is sorted by, the value the original position. 20 keys for 2000 elements
	// make for many equals.
	TArray<TPair<int32, FTracked>> Array;
	for (int32 Index = 0; Index < 2000; ++Index)
		Array.Emplace(int32(Random() % 20), FTracked(Index));
	Array.StableSort([](const auto& A, const auto& B) { return A.Key < B.Key; });
	for (int32 Index = 1; Index < Array.Num(); ++Index)
	{
		EXPECT_TRUE(Array[Index - 1].Key < Array[Index].Key || (Array[Index - 1].Key == Array[Index].Key && Array[Index - 1].Value < Array[Index].Value));
	}

	// Arrays of pointers are sorted by what they show to; Algo compares the pointers themselves.
	int32 Values[] = { 3, 1, 2 };
	TArray<int32*> Pointers = { &Values[0], &Values[1], &Values[2] };
	Pointers.Sort([](const int32& A, const int32& B) { return A < B; });
	EXPECT_EQ(Pointers, (TArray<int32*>{ &Values[1], &Values[2], &Values[0] }));
	Algo::Sort(Pointers);
	EXPECT_EQ(Pointers, (TArray<int32*>{ &Values[0], &Values[1], &Values[2] }));
}

TEST(Containers, HeapGivesTheLeastFirst)
{
	std::mt19937 Random(SeedOf(6));
	TArray<int32> Heap;
	for (int32 Index = 0; Index < 500; ++Index)
		Heap.HeapPush(int32(Random() % 1000));
	// Below every value pushed, so the first comparison holds.
	int32 Last = -1;
	while (!Heap.IsEmpty())
	{
		int32 Next;
		Heap.HeapPop(Next);
		EXPECT_LE(Last, Next);
		Last = Next;
	}
}

TEST(Containers, MapBehavesLikeAMap)
{
	std::mt19937 Random(SeedOf(7));
	// Only 300 keys for 20000 steps, so that they are often replaced, removed and added again.
	TMap<FTracked, FTracked> Map;
	std::map<int32, int32> Model;
	for (int32 Step = 0; Step < 20000; ++Step)
	{
		const int32 Key = int32(Random() % 300);
		switch (Random() % 8)
		{
		case 0:
		case 1:
			Map.Add(Key, Step);
			Model[Key] = Step;
			break;
		case 2:
			Map.FindOrAdd(Key) = FTracked(Step);
			Model[Key] = Step;
			break;
		case 3:
		case 4: EXPECT_EQ(Map.Remove(Key), int32(Model.erase(Key))); break;
		case 5:
		{
			const FTracked* Found = Map.Find(Key);
			ASSERT_EQ(Found != nullptr, Model.contains(Key));
			if (Found)
			{
				EXPECT_EQ(*Found->Value, Model[Key]);
			}
			break;
		}
		case 6:
			if (Random() % 50 == 0)
			{
				TMap<FTracked, FTracked> Copy(Map);
				EXPECT_TRUE(Copy.OrderIndependentCompareEqual(Map));
				Map = MoveTemp(Copy);
				// Closes the holes that removals have left, before the memory is cut down.
				Map.Compact();
				Map.Shrink();
			}
			break;
		case 7:
			if (Random() % 100 == 0)
			{
				// Removes while walking; the iterator must still reach each remaining element.
				for (auto It = Map.CreateIterator(); It; ++It)
					if (*It.Key().Value % 3 == 0)
						It.RemoveCurrent();
				std::erase_if(Model, [](const auto& Pair) { return Pair.first % 3 == 0; });
			}
			break;
		}
		ASSERT_EQ(Map.Num(), int32(Model.size()));
	}
	// std::map walks in the order of its keys, so after this both can be compared pair by pair.
	Map.KeySort(TLess<>());
	auto Expected = Model.begin();
	for (const auto& [Key, Value] : Map)
	{
		EXPECT_EQ(*Key.Value, Expected->first);
		// The step to the next pair is taken here, after the key was compared.
		EXPECT_EQ(*Value.Value, Expected++->second);
	}
	EXPECT_DEATH(Map.FindChecked(5000), "not in the map");
	Map.Empty();
	EXPECT_EQ(FTracked::NumAlive, 0);
}

TEST(Containers, MapsAndSetsKeepTheOrderOfInsertion)
{
	TMap<int32, int32> Map;
	TSet<int32> Set;
	TArray<int32> Keys;
	// The factor is odd, so the products differ from each other even after wrapping at 32 bits.
	// They are scattered too, so the order of insertion cannot be mistaken for a sorted one.
	for (uint32 Index = 0; Index < 1000; ++Index)
		Keys.Add(int32(Index * 2654435761u));
	for (int32 Round = 0; Round < 2; ++Round)
	{
		for (int32 Key : Keys)
		{
			Map.Add(Key, 1);
			Set.Add(Key);
			// The key is there already: it must neither move to the end nor take the new value.
			Map.FindOrAdd(Key, 2);
		}
		TArray<int32> Walked;
		Map.GetKeys(Walked);
		EXPECT_EQ(Walked, Keys);
		EXPECT_EQ(Set.Array(), Keys);
		TSet<int32> Copy = Set;
		EXPECT_EQ(Copy.Array(), Keys);

		// Whatever way it is emptied, the order begins anew.
		if (Round == 0)
			for (int32 Key : Keys)
			{
				Map.Remove(Key);
				Set.Remove(Key);
			}
	}
}

TEST(Containers, MapKeysMayLieInTheMapItself)
{
	TMap<std::string*, int32> Unused; // pointers to const are good for look-ups
	const std::string* Key = nullptr;
	EXPECT_FALSE(Unused.Contains(Key));

	TMap<FTracked, FTracked> Map;
	// Each later value is a copy of the one before, so the 0 from here must arrive at key 199.
	Map.Add(0, 0);
	for (int32 Index = 1; Index < 200; ++Index)
		Map.Add(FTracked(Index), *Map.Find(Index - 1)); // grows while it refers to itself
	EXPECT_EQ(*Map[199].Value, 0);
	// The key handed over lies in the entry being removed, so it must not be read after that entry
	// is destroyed.
	while (!Map.IsEmpty())
		Map.Remove(Map.begin()->Key);

	TMultiMap<int32, int32> Multi;
	for (int32 Value = 0; Value < 5; ++Value)
	{
		Multi.Add(1, Value);
		Multi.Add(2, Value);
	}
	TArray<int32> Values;
	// The true asks for the values in the order in which they were added.
	Multi.MultiFind(1, Values, true);
	EXPECT_EQ(Values, (TArray<int32>{ 0, 1, 2, 3, 4 }));
	// Takes out the one pair of 1 and 3. Four values stay under key 1, and removing that key
	// leaves the five of key 2.
	EXPECT_EQ(Multi.RemoveSingle(1, 3), 1);
	EXPECT_EQ(Multi.Num(1), 4);
	EXPECT_EQ(Multi.Remove(1), 4);
	EXPECT_EQ(Multi.Num(), 5);
}

TEST(Containers, SetOperations)
{
	const TSet<int32> A = { 1, 2, 3, 4 }, B = { 3, 4, 5 };
	EXPECT_TRUE(LegacyCompareEqual(A.Intersect(B), TSet<int32>{ 3, 4 }));
	EXPECT_TRUE(LegacyCompareEqual(A.Union(B), TSet<int32>{ 1, 2, 3, 4, 5 }));
	EXPECT_TRUE(LegacyCompareEqual(A.Difference(B), TSet<int32>{ 1, 2 }));
	EXPECT_TRUE(A.Union(B).Includes(A));
	EXPECT_FALSE(A.Includes(B));
	bool bWasThere = false;
	TSet<int32> C(A);
	C.Add(2, &bWasThere);
	EXPECT_TRUE(bWasThere);
}

TEST(Containers, UntypedContainersShareTheMemory)
{
	auto Hash = [](const void* Key) { return GetTypeHash(*static_cast<const FTracked*>(Key)); };
	auto Equal = [](const void* A, const void* B) { return *static_cast<const FTracked*>(A) == *static_cast<const FTracked*>(B); };
	// Size and alignment of key and value must be those of the typed map below, or the offsets
	// would point to the wrong bytes.
	constexpr FScriptMapLayout Layout = FScriptMap::GetScriptLayout(sizeof(FTracked), alignof(FTracked), 1, 1);
	{
		TMap<FTracked, uint8> Map;
		// The same object seen without its types, not a copy; this needs both classes to have the
		// same form in memory.
		FScriptMap& Script = reinterpret_cast<FScriptMap&>(Map);
		for (int32 Key = 0; Key < 100; ++Key)
			Map.Add(Key, uint8(Key));
		Map.Remove(50);
		EXPECT_EQ(Script.Num(), 99);
		// Removal leaves a hole, and the other indices stay as they are.
		EXPECT_FALSE(Script.IsValidIndex(50));
		// From the value back to its key, so the key searched for lies in the map itself.
		EXPECT_EQ(*Script.FindValue(Map.Find(0) - Layout.ValueOffset, Layout, Hash, Equal), 0);

		const FTracked Key = 70, NewKey = 1000;
		EXPECT_EQ(*Script.FindValue(&Key, Layout, Hash, Equal), 70);
		// Gives raw memory that is counted but not yet hashed. The key has to be constructed in
		// place and the value set by hand, and the map finds neither until Rehash.
		const int32 New = Script.AddUninitialized(Layout);
		new (Script.GetData(New, Layout)) FTracked(NewKey);
		static_cast<uint8*>(Script.GetData(New, Layout))[Layout.ValueOffset] = 7;
		EXPECT_FALSE(Map.Contains(1000));
		Script.Rehash(Layout, Hash);
		EXPECT_EQ(Map[1000], 7);
		EXPECT_EQ(Map[99], 99);

		// Key 70 exists, so the function that would build a new pair must not be called.
		uint8* Added = static_cast<uint8*>(Script.FindOrAdd(&Key, Layout, Hash, Equal, [](void*, void*) { ADD_FAILURE(); }));
		*Added = 71;
		EXPECT_EQ(Map[70], 71);
	}

	TArray<int64> Array = { 1, 2, 3 };
	FScriptArray& Script = reinterpret_cast<FScriptArray&>(Array);
	// Fifty zeros go in behind the 1. The first of them becomes 9 and the other 49 are taken out
	// again from index 2.
	Script.InsertZeroed(1, 50, sizeof(int64), alignof(int64));
	static_cast<int64*>(Script.GetData())[1] = 9;
	Script.Remove(2, 49, sizeof(int64), alignof(int64));
	EXPECT_EQ(Array, (TArray<int64>{ 1, 9, 2, 3 }));
	EXPECT_EQ(FTracked::NumAlive, 0);
}

TEST(Containers, SparseAndBitArrays)
{
	std::mt19937 Random(SeedOf(8));
	{
		TSparseArray<FTracked> Sparse;
		std::map<int32, int32> Model;
		for (int32 Step = 0; Step < 2000; ++Step)
		{
			if (Random() % 3 || Model.empty())
				Model[Sparse.Add(Step)] = Step;
			else
			{
				// The lowest index in use goes, so holes appear at the front for later additions
				// to fill.
				const int32 Index = Model.begin()->first;
				Sparse.RemoveAt(Index);
				Model.erase(Index);
			}
		}
		// The copy must own its elements and keep their indices, holes included, once the original
		// is empty.
		const TSparseArray<FTracked> Copy = Sparse;
		Sparse.Empty();
		ASSERT_EQ(Copy.Num(), int32(Model.size()));
		auto Expected = Model.begin();
		for (auto It = Copy.CreateConstIterator(); It; ++It, ++Expected)
		{
			EXPECT_EQ(It.GetIndex(), Expected->first);
			EXPECT_EQ(*It->Value, Expected->second);
		}
		TSparseArray<uint8> Small;
		// Puts an element at index 3 of an empty array. Indices 0 to 2 become free places that do
		// not count, and the next Add takes 2.
		Small.Insert(3, 4);
		EXPECT_EQ(Small.Num(), 1);
		EXPECT_EQ(Small[3], 4);
		EXPECT_EQ(Small.Add(5), 2);
	}
	EXPECT_EQ(FTracked::NumAlive, 0);

	TBitArray<> Bits(false, 100);
	// Sets bits 30 to 69, so 70 is the next clear one. Dropping the first ten bits moves the start
	// to 20.
	Bits.SetRange(30, 40, true);
	EXPECT_EQ(Bits.Find(true), 30);
	EXPECT_EQ(Bits.FindFrom(false, 31), 70);
	Bits.RemoveAt(0, 10);
	EXPECT_EQ(Bits.Find(true), 20);
}

TEST(Containers, DequeWrapsAround)
{
	std::mt19937 Random(SeedOf(9));
	{
		TDeque<FTracked> Deque;
		std::vector<int32> Model;
		for (int32 Step = 0; Step < 5000; ++Step)
		{
			switch (Random() % 4)
			{
			case 0:
				Deque.PushLast(Step);
				Model.push_back(Step);
				break;
			case 1:
				Deque.PushFirst(Step);
				Model.insert(Model.begin(), Step);
				break;
			case 2:
				if (!Model.empty())
				{
					Deque.PopFirst();
					Model.erase(Model.begin());
				}
				break;
			case 3:
				if (!Model.empty())
				{
					// Pushes its own first element, which must survive if the deque grows. The pop
					// below takes the copy away again, so the contents do not change.
					Deque.PushLast(Deque.First());
					Model.push_back(int32(Model.front()));
					Deque.PopLast();
					Model.pop_back();
				}
				break;
			}
		}
		ASSERT_EQ(Deque.Num(), int32(Model.size()));
		for (int32 Index = 0; Index < Deque.Num(); ++Index)
			EXPECT_EQ(*Deque[Index].Value, Model[Index]);
	}
	EXPECT_EQ(FTracked::NumAlive, 0);
}

TEST(Containers, QueueTakesFromManyProducers)
{
	constexpr int32 NumProducers = 4, NumItems = 20000;
	// Many threads may enqueue, but only one may dequeue: here the test's own thread.
	TQueue<TPair<int32, int32>, EQueueMode::Mpsc> Queue;
	std::vector<std::thread> Producers;
	for (int32 Producer = 0; Producer < NumProducers; ++Producer)
	{
		Producers.emplace_back(
			[&Queue, Producer]
			{
				for (int32 Item = 0; Item < NumItems; ++Item)
					Queue.Enqueue({ Producer, Item });
			});
	}
	// The number expected next from each producer. Items of different producers may mix, those of
	// one must keep their order.
	int32 Next[NumProducers] = {};
	for (int32 Taken = 0; Taken < NumProducers * NumItems;)
	{
		TPair<int32, int32> Item;
		// The queue may be empty for a moment while producers still work, so a failed attempt is
		// repeated and not counted.
		if (Queue.Dequeue(Item))
		{
			ASSERT_EQ(Item.Value, Next[Item.Key]++);
			++Taken;
		}
	}
	for (std::thread& Producer : Producers)
		Producer.join();
	EXPECT_TRUE(Queue.IsEmpty());
}

TEST(Containers, VariantHoldsOneOfItsTypes)
{
	{
		TVariant<int32, FTracked, double> Variant;
		// A new variant holds the first of its types, with its default value.
		EXPECT_EQ(Variant.Get<int32>(), 0);
		Variant.Emplace<FTracked>(5);
		TVariant<int32, FTracked, double> Copy = Variant;
		// Destroys the element held so far; the copy has one of its own.
		Variant.Set<double>(2.5);
		EXPECT_EQ(*Copy.Get<FTracked>().Value, 5);
		EXPECT_EQ(Visit([](const auto& Value) { return int32(sizeof(Value)); }, Variant), int32(sizeof(double)));
		EXPECT_EQ(Variant.TryGet<int32>(), nullptr);
	}
	EXPECT_EQ(FTracked::NumAlive, 0);
}

TEST(Containers, TuplesAndViewsTakeWhatIsThere)
{
	const auto Make = [] { return TTuple<int32, FTracked, double>(1, FTracked(2), 3.0); };
	auto [First, Second, Third] = Make();
	EXPECT_EQ(First + *Second.Value + int32(Third), 6);
	EXPECT_TRUE(Make() == Make());

	const auto Sum = [](TConstArrayView<int32> View) { return View.Num() ? View[0] + View.Last() : 0; };
	const int32 Plain[] = { 1, 2, 3 };
	// A list, a plain array, a TArray and nothing at all turn into views: 9 + 4 + 14 + 0 makes 27.
	// The temporaries live until the whole expression is done, so the views stay valid.
	EXPECT_EQ(Sum({ 4, 5 }) + Sum(Plain) + Sum(TArray<int32>{ 7 }) + Sum({}), 27);
}

TEST(Containers, TopologicalSortPutsDependenciesFirst)
{
	// 1 needs 3, which needs 4, and 5 and 6 need each other. 99 is in no list of elements, so it
	// must not hold up 1. For an element without an entry FindRef returns an empty array.
	const TMap<int32, TArray<int32>> Dependencies = { { 1, { 3, 99 } }, { 2, {} }, { 3, { 4 } }, { 5, { 6 } }, { 6, { 5 } } };
	auto GetDependencies = [&](int32 Element) { return Dependencies.FindRef(Element); };
	TArray<int32> Elements = { 1, 2, 3, 4 };
	EXPECT_TRUE(Algo::KahnTopologicalSort(Elements, GetDependencies));
	// 2 and 4 wait for nothing and keep their order; then 3 is free, and after it 1.
	EXPECT_EQ(Elements, (TArray<int32>{ 2, 4, 3, 1 }));
	Elements = { 1, 5, 6, 3 };
	EXPECT_FALSE(Algo::KahnTopologicalSort(Elements, GetDependencies));
	// The failed sort leaves the array as it was.
	EXPECT_EQ(Elements, (TArray<int32>{ 1, 5, 6, 3 }));
	EXPECT_TRUE(Algo::KahnTopologicalSort(Elements, GetDependencies, Algo::ETopologicalSort::AllowCycles));
	// 4 is not in the list, so 3 comes first and frees 1. Then only the cycle is left, and it is
	// broken at 5.
	EXPECT_EQ(Elements, (TArray<int32>{ 3, 1, 5, 6 }));
}

TEST(Functions, OwnWhatTheyCall)
{
	{
		FTracked Tracked(3);
		// The lambda holds an element by value, so each copy of the function has to copy and later
		// destroy one.
		TFunction<int32(int32)> Big = [Tracked](int32 Value) { return *Tracked.Value + Value; };
		TFunction<int32(int32)> Copy = Big;
		// Another signature: the result is widened, and the new function again owns what it calls.
		TFunction<int64(int32)> Other = Copy;
		Big = nullptr;
		EXPECT_FALSE(Big);
		EXPECT_EQ(Copy(1), 4);
		EXPECT_EQ(Other(2), 5);
		EXPECT_FALSE((TFunction<int64(int32)>(Big))); // an empty function makes an empty one
		EXPECT_DEATH(Big(1), "empty function");

		TFunction<void()> Self;
		int32 Calls = 0;
		Self = [&Self, &Calls] { ++Calls; };
		Self();
		EXPECT_EQ(Calls, 1);

		// TFunctionRef owns nothing and only refers to the lambda, which lives until the call has
		// returned.
		auto Apply = [](TFunctionRef<int32(const FTracked&)> Function, const FTracked& Value) { return Function(Value); };
		EXPECT_EQ(Apply([](const FTracked& Value) { return *Value.Value; }, Tracked), 3);
	}
	EXPECT_EQ(FTracked::NumAlive, 0);
}
