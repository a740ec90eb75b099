// Which objects live on, and how the others end.

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <thread>
#include <vector>

#include "HAL/PlatformProcess.h"
#include "Math/RandomStream.h"
#include "Modules/ModuleManager.h"
#include "ObjectKinds.h"
#include "UObject/ContentClass.h"
#include "UObject/GarbageCollection.h"
#include "UObject/GCObject.h"
#include "UObject/Package.h"
#include "UObject/StrongObjectPtr.h"
#include "UObject/UObjectHash.h"
#include "UObject/UnrealType.h"
#include "UObject/WeakObjectPtr.h"
#include "SeedOf.h"

TEST(Collector, FollowsEveryKindOfReference)
{
	// Each function makes the only link from the root to the target, so a kind of reference that
	// the collector overlooks shows up under its own name.
	const struct
	{
		const char* Name;
		TFunction<void(UTestNode*, UObject*)> Refer;
	} Ways[] = {
		{ "member", [](UTestNode* From, UObject* To) { From->Direct = To; } },
		{ "fixed array", [](UTestNode* From, UObject* To) { From->Fixed[2] = To; } },
		{ "structure", [](UTestNode* From, UObject* To) { From->Holder.Held = To; } },
		{ "array in a structure in an array",
			[](UTestNode* From, UObject* To)
			{
				// The target goes into the second element, so the collector has to step through
				// the array by the right element size.
				From->Holders.AddDefaulted(2);
				From->Holders[1].More.Add(To);
			} },
		{ "set", [](UTestNode* From, UObject* To) { From->Set.Add(To); } },
		{ "structure in a map", [](UTestNode* From, UObject* To) { From->Map.Add(TEXT("Key")).Held = To; } },
		{ "key of a map", [](UTestNode* From, UObject* To) { From->Keys.Add(To, 1); } },
		{ "AddReferencedObjects", [](UTestNode* From, UObject* To) { From->Native.Add(To); } },
		{ "outer", [](UTestNode* From, UObject* To) { From->Direct = NewObject<UTestNode>(To); } },
	};
	for (const auto& Way : Ways)
	{
		TStrongObjectPtr<UTestNode> Root(NewObject<UTestNode>());
		// The weak pointer only observes. Nothing but the link made by Refer keeps the target
		// through the first collection.
		TWeakObjectPtr<UObject> Kept = NewObject<UTestNode>();
		Way.Refer(Root.Get(), Kept.Get());
		CollectGarbage(RF_NoFlags);
		EXPECT_TRUE(Kept.IsValid()) << Way.Name;
		// Without the root the same objects must go, which shows that the first result came from
		// the link.
		Root.Reset();
		CollectGarbage(RF_NoFlags);
		EXPECT_FALSE(Kept.IsValid()) << Way.Name;
	}
}

TEST(Collector, KeepsExactlyTheReachableObjectsOfAGraphThatAllCoresMark)
{
	// A binary tree with references across it. One subtree is cut off by marking its root as garbage.
	constexpr int32 Num = 100'000, CutOff = 5;
	std::vector<UTestNode*> Nodes;
	std::vector<TWeakObjectPtr<UTestNode>> Weak;
	std::vector<bool> IsCutOff;
	for (int32 Index = 0; Index < Num; ++Index)
	{
		Nodes.push_back(NewObject<UTestNode>());
		Weak.push_back(Nodes.back());
		// The parent of a node is (Index - 1) / 2, always a smaller index, so its state is already
		// known. Node 5 passes the mark on to 11 and 12, and these to their own children.
		IsCutOff.push_back(Index == CutOff || (Index > 0 && IsCutOff[(Index - 1) / 2]));
		if (Index > 0)
		{
			Nodes[(Index - 1) / 2]->Fixed[Index % 2] = Nodes[Index];
			// From node 5 on, each node refers to the one that will become garbage. These
			// references must be cleared and must not keep it.
			Nodes[Index]->Direct = Nodes[CutOff <= Index ? CutOff : 0];
			// Index / 3 is smaller than Index, so its state is known too. Nodes that are to vanish
			// are replaced by the root, because a reference from a living node would keep them.
			Nodes[Index]->Native.Add(IsCutOff[Index / 3] ? Nodes[0] : Nodes[Index / 3]);
		}
	}
	TStrongObjectPtr<UTestNode> Root(Nodes[0]);
	// Only this one node is marked. The rest of its subtree has to go because the way to it is
	// cut.
	Nodes[CutOff]->MarkAsGarbage();
	CollectGarbage(RF_NoFlags);
	for (int32 Index = 0; Index < Num; ++Index)
	{
		ASSERT_EQ(Weak[Index].IsValid(), !IsCutOff[Index]) << Index;
		// The order of the conditions matters: the raw pointer of a node that was cut off is dead
		// and must not be followed.
		ASSERT_TRUE(IsCutOff[Index] || Index < CutOff || !Nodes[Index]->Direct) << Index;
	}

	// In a world of this size, a few changes are not worth another pause.
	EXPECT_FALSE(IsGarbageCollectionWorthwhile());
	NewObject<UTestNode>()->MarkAsGarbage();
	EXPECT_FALSE(IsGarbageCollectionWorthwhile());
	// About half of the world becomes garbage, which has to be enough to make a collection
	// worthwhile.
	for (int32 Index = Num / 2; Index < Num; ++Index)
	{
		if (!IsCutOff[Index])
		{
			Nodes[Index]->MarkAsGarbage();
		}
	}
	EXPECT_TRUE(IsGarbageCollectionWorthwhile());
	// Without the root the remaining nodes go as well, so that later tests do not start with this
	// world.
	Root.Reset();
	CollectGarbage(RF_NoFlags);
}

// Builds a random graph twice, as real objects and as plain indices, searches the model from the
// same roots and expects the collector to keep the same objects. The graph is not rebuilt between
// rounds, so later rounds work on what earlier ones left.
TEST(Collector, KeepsWhatASimpleSearchReaches)
{
	// The model of an object. References are indices in the list of models.
	struct FModel
	{
		TWeakObjectPtr<UTestNode> Object;
		// Never reset, even after the object is gone. References that were cleared in an earlier
		// round remain in the model, and this flag stops the search from following them.
		bool bIsGarbage = false;
		std::vector<int32> Clearing; // references that a collection sets to null if they lead to garbage
		std::vector<int32> Keeping; // references that keep garbage too, and the outer
	};
	constexpr int32 Num = 50'000, NumRoots = 20, NumRounds = 4;
	FRandomStream Random(SeedOf(91));
	std::vector<FModel> Models(Num);
	for (int32 Index = 0; Index < Num; ++Index)
	{
		FModel& Model = Models[Index];
		const bool bIsInside = Index > 0 && Random.RandHelper(4) == 0;
		if (bIsInside)
		{
			// The outer is drawn from the indices below this one, so it exists already. It must be
			// the first entry of Keeping, since the next statement takes it from there.
			Model.Keeping.push_back(Random.RandHelper(Index));
		}
		Model.Object = NewObject<UTestNode>(bIsInside ? static_cast<UObject*>(Models[Model.Keeping[0]].Object.Get()) : GetTransientPackage());
	}
	for (FModel& Model : Models)
	{
		UTestNode* const From = Model.Object.Get();
		// There are up to three references, and Slot differs for each. It selects the array
		// element and the map key, so no reference replaces another that the model has recorded.
		for (int32 Slot = 0, NumReferences = Random.RandHelper(4); Slot < NumReferences; ++Slot)
		{
			const int32 Target = Random.RandHelper(Num);
			UTestNode* const To = Models[Target].Object.Get();
			const int32 Kind = Random.RandHelper(7);
			switch (Kind)
			{
			case 0: From->Set.Add(To); break;
			case 1: From->Keys.Add(To, Slot); break;
			case 2: From->Fixed[Slot] = To; break;
			case 3: From->Holder.More.Add(To); break;
			case 4: From->Holders.AddDefaulted_GetRef().Held = To; break;
			case 5: From->Map.Add(FName(TEXT("Key"), Slot)).Held = To; break;
			default: From->Native.Add(To);
			}
			(Kind < 2 ? Model.Keeping : Model.Clearing).push_back(Target);
		}
	}

	for (int32 Round = 0; Round < NumRounds; ++Round)
	{
		std::vector<int32> Open;
		std::vector<TStrongObjectPtr<UTestNode>> Roots;
		std::vector<bool> IsReached(Num);
		// An index is flagged when it is put in the list, so it gets there once at most and
		// circles come to an end.
		const auto Reach = [&](int32 Index)
		{
			if (!IsReached[Index])
			{
				IsReached[Index] = true;
				Open.push_back(Index);
			}
		};
		for (int32 Index = 0; Index < Num; ++Index)
		{
			FModel& Model = Models[Index];
			// IsValid is false for garbage as well as for dead objects, so no object is marked
			// twice.
			if (Model.Object.IsValid() && Random.RandHelper(30) == 0)
			{
				Model.Object->MarkAsGarbage();
				Model.bIsGarbage = true;
			}
		}
		while (int32(Roots.size()) < NumRoots)
		{
			const int32 Index = Random.RandHelper(Num);
			// Get gives null for garbage, so roots are always living objects. The same one may be
			// drawn more than once, which does no harm.
			if (UTestNode* const Object = Models[Index].Object.Get())
			{
				Roots.emplace_back(Object);
				Reach(Index);
			}
		}
		// Follows Keeping without conditions, but Clearing only to targets that are not garbage,
		// as the collection would set those references to null.
		while (!Open.empty())
		{
			const FModel& Model = Models[Open.back()];
			Open.pop_back();
			std::ranges::for_each(Model.Keeping, Reach);
			for (const int32 Target : Model.Clearing)
			{
				if (!Models[Target].bIsGarbage)
				{
					Reach(Target);
				}
			}
		}

		CollectGarbage(RF_NoFlags);
		for (int32 Index = 0; Index < Num; ++Index)
		{
			// Get(true) also returns garbage that is still there. It is needed because a set, a
			// map key or an inner object may keep garbage alive.
			ASSERT_EQ(Models[Index].Object.Get(true) != nullptr, IsReached[Index]) << "object " << Index << " in round " << Round;
		}
		// If the roots reached almost nothing, both sides would agree on an empty world and prove
		// little. At least 2,501 of the 50,000 must be left.
		EXPECT_GT(std::ranges::count(IsReached, true), Num / 20) << "Too few are left for a comparison.";
	}
}

TEST(Collector, TakesCirclesAndLeavesTheirIndexToOthers)
{
	// The count of destroyed objects below covers the whole process, so leftovers have to go first
	// for the difference to be exactly two.
	CollectGarbage(RF_NoFlags); // what other tests have left
	UTestNode* First = NewObject<UTestNode>();
	UTestNode* Second = NewObject<UTestNode>(First);
	First->Direct = Second;
	// The two hold each other, through the outer and the set on one side and the member on the
	// other. With reference counts alone they would never go.
	Second->Set.Add(First);
	const TWeakObjectPtr<UTestNode> Weak = Second;
	const int32 Before = UTestNode::NumDestroyed;
	CollectGarbage(RF_NoFlags);
	EXPECT_EQ(UTestNode::NumDestroyed, Before + 2);
	EXPECT_TRUE(Weak.IsStale());

	// New objects may take over the freed places. The weak pointer has to stay null even if its
	// old index is in use again.
	for (int32 Index = 0; Index < 100; ++Index)
	{
		NewObject<UTestNode>();
	}
	EXPECT_EQ(Weak.Get(), nullptr);
}

TEST(Collector, GarbageKeepsItsMemoryUntilTheNextCollection)
{
	TStrongObjectPtr<UTestNode> Root(NewObject<UTestNode>());
	UTestNode* Garbage = NewObject<UTestNode>();
	const TWeakObjectPtr<UTestNode> Weak = Garbage;
	Root->Direct = Garbage;
	Root->Holder.More.Add(Garbage);
	Garbage->MarkAsGarbage();
	EXPECT_FALSE(IsValid(Garbage));
	EXPECT_EQ(Weak.Get(), nullptr);
	// Marking alone destroys nothing: the object can still be reached on request, and its class
	// can be read.
	EXPECT_EQ(Weak.Get(true), Garbage);
	EXPECT_EQ(Garbage->GetClass(), UTestNode::StaticClass());

	CollectGarbage(RF_NoFlags);
	EXPECT_EQ(Root->Direct, nullptr);
	// The entry becomes null but is not removed, so the length of the array and the places of
	// other elements stay the same.
	EXPECT_EQ(Root->Holder.More, TArray<TObjectPtr<UObject>>{ nullptr });
	EXPECT_EQ(Weak.Get(true), nullptr);
}

// FOwner is no UObject, so the collector cannot find Node by reflection. It learns of it only
// through AddReferencedObjects, for as long as the owner exists.
TEST(Collector, AsksOwnersOutsideTheReflectedWorld)
{
	struct FOwner : FGCObject
	{
		TObjectPtr<UTestNode> Node = NewObject<UTestNode>();
		void AddReferencedObjects(FReferenceCollector& Collector) override { Collector.AddReferencedObject(Node); }
		FString GetReferencerName() const override { return TEXT("FOwner"); }
	};
	TWeakObjectPtr<UTestNode> Weak;
	{
		const FOwner Owner;
		Weak = Owner.Node;
		CollectGarbage(RF_NoFlags);
		EXPECT_TRUE(Weak.IsValid());
	}
	CollectGarbage(RF_NoFlags);
	EXPECT_FALSE(Weak.IsValid());
}

TEST(Collector, KeepsContentClassesWithTheirObjects)
{
	// The builder ends with this block, so that afterwards only the object made from the class can
	// keep the class alive.
	TWeakObjectPtr<UClass> Class;
	{
		FContentClassBuilder Builder(CreatePackage(TEXT("/Game/Short")), TEXT("Short_C"), UTestOwner::StaticClass());
		Class = Builder.Finish();
	}
	TStrongObjectPtr<UObject> Object(NewObject<UObject>(GetTransientPackage(), Class.Get()));
	CollectGarbage(RF_NoFlags);
	EXPECT_TRUE(Class.IsValid());
	Object.Reset();
	CollectGarbage(RF_NoFlags);
	EXPECT_FALSE(Class.IsValid());
	// The base class lives on, so its list of subclasses must have dropped the dead class; an
	// entry left there would dangle.
	for (UClass* Subclass : UTestOwner::StaticClass()->GetSubclasses())
	{
		EXPECT_NE(Subclass->GetName(), TEXT("Short_C"));
	}
}

TEST(Collector, TakesLoadedPackagesAsAWhole)
{
	UPackage* Package = CreatePackage(TEXT("/Game/Together"));
	// The collections below pass RF_NoFlags, so RF_Standalone keeps neither object. First keeps
	// the package as its outer, and the loaded package in turn keeps Second.
	TStrongObjectPtr<UObject> First(NewObject<UTestNode>(Package, TEXT("First"), RF_Standalone));
	const TWeakObjectPtr<UObject> Second = NewObject<UTestNode>(Package, TEXT("Second"), RF_Standalone);
	Package->MarkAsFullyLoaded();
	CollectGarbage(RF_NoFlags);
	EXPECT_TRUE(Second.IsValid());
	First.Reset();
	CollectGarbage(RF_NoFlags);
	EXPECT_FALSE(Second.IsValid());
	EXPECT_FALSE(FindPackage(nullptr, TEXT("/Game/Together")));
}

TEST(Threads, MakeAndFindObjectsSideBySide)
{
	// The threads share one outer, so generated names must be unique among them and the lookup by
	// name has to work while others insert.
	constexpr int32 NumThreads = 4, NumObjects = 2000;
	TStrongObjectPtr<UTestNode> Outer(NewObject<UTestNode>());
	TArray<TWeakObjectPtr<UTestNode>> Made[NumThreads];
	std::atomic<int32> NumLost = 0;
	{
		std::vector<std::thread> Threads;
		// Each thread fills an array of its own, so only the object system and the atomic counter
		// are shared.
		for (TArray<TWeakObjectPtr<UTestNode>>& Own : Made)
		{
			Threads.emplace_back(
				[&]
				{
					for (int32 Index = 0; Index < NumObjects; ++Index)
					{
						UTestNode* Node = NewObject<UTestNode>(Outer.Get());
						Own.Add(Node);
						// Counts an object that cannot be found by its name right after it was
						// made, or an earlier one whose weak pointer has become null.
						NumLost += StaticFindObjectFast(nullptr, Outer.Get(), Node->GetFName()) != Node || Own[Index / 2].Get() == nullptr;
					}
				});
		}
		for (std::thread& Thread : Threads)
		{
			Thread.join();
		}
	}
	EXPECT_EQ(NumLost, 0);
	TArray<UObject*> Found;
	// The threads have been joined by now, so the number is final: 4 times 2,000 objects.
	GetObjectsWithOuter(Outer.Get(), Found);
	EXPECT_EQ(Found.Num(), NumThreads * NumObjects);
}

TEST(Libraries, TakeTheirTypesAndObjectsAlong)
{
	FModuleManager& Modules = FModuleManager::Get();
	// The second round shows that the types register again after an unload and that nothing of the
	// first round is in the way.
	for (int32 Round = 0; Round < 2; ++Round)
	{
		ASSERT_TRUE(Modules.LoadModule(TEXT("CoreUObjectPlugin")));
		UClass* Class = FindObject<UClass>(nullptr, TEXT("/Script/CoreUObjectPlugin.PluginObject"));
		ASSERT_TRUE(Class);
		EXPECT_TRUE(FindObject<UScriptStruct>(nullptr, TEXT("/Script/CoreUObjectPlugin.PluginValue")));

		TStrongObjectPtr<UTestNode> Other(NewObject<UTestNode>());
		// These references cover an object of the library's class, an object inside it, an object
		// of a class derived from it and the class itself. All of them depend on the library and
		// have to end with it.
		Other->Direct = NewObject<UObject>(GetTransientPackage(), Class);
		Other->Fixed[0] = NewObject<UTestNode>(Other->Direct);
		FContentClassBuilder Builder(CreatePackage(TEXT("/Game/OnPlugin")), TEXT("OnPlugin_C"), Class);
		Other->Fixed[1] = NewObject<UObject>(GetTransientPackage(), Builder.Finish());
		Other->Set.Add(Other->Direct);
		Other->Keys.Add(Class, 1);
		// Even a strong pointer must not hold back the unloading, since the code of the class goes
		// away.
		const TStrongObjectPtr<UObject> Strong(Other->Direct);
		// Cleared first, so that the flag found below can only come from what happens during the
		// unload.
		GetTransientPackage()->SetDirtyFlag(false);

		EXPECT_TRUE(Modules.UnloadModule(TEXT("CoreUObjectPlugin")));
		EXPECT_FALSE(FPlatformProcess::IsLibraryMapped(TEXT("libCoreUObjectPlugin.so")));
		EXPECT_TRUE(GetTransientPackage()->IsDirty());
		// No collection is called here between the unload and these checks, so unloading itself
		// has to clear the references.
		EXPECT_EQ(Other->Direct, nullptr);
		EXPECT_EQ(Other->Fixed[0], nullptr);
		EXPECT_EQ(Other->Fixed[1], nullptr);
		// Entries of the set and the map are still there with null in them; begin() may be read
		// only because they are not empty.
		EXPECT_EQ(*Other->Set.begin(), nullptr);
		EXPECT_EQ(Other->Keys.begin()->Key, nullptr);
		EXPECT_EQ(FindObject<UClass>(nullptr, TEXT("/Script/CoreUObjectPlugin.PluginObject")), nullptr);
		for (const UClass* Subclass : UObject::StaticClass()->GetSubclasses())
		{
			EXPECT_NE(Subclass->GetName(), TEXT("PluginObject"));
		}
		CollectGarbage(RF_NoFlags);
	}
}
