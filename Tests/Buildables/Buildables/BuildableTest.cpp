/*
 * Exercises the common behaviour of buildings: registration, ticking, ports, costs, interaction,
 * replication, saving, blueprints, clearance and attachment points. A typical test opens a world,
 * spawns sample content or a bare test class, acts on it directly or by letting time pass, and
 * then checks the state left behind. Tests of replication open a client on a server world, and the
 * save test goes on in a restarted world, so both look the building up again by its location. The
 * static helpers of the fixture reach ports, inventories, item classes and building counts.
 */
#include "BuildableTypes.h"
#include "Blueprints.h"
#include "Buildings.h"

#include "AbstractInstanceManager.h"
#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRDecorationTemplate.h"
#include "Buildables/KRAttachmentPointComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/BoxComponent.h"
#include "Containers/StringConv.h"
#include "ContentClass.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "DisplayDebugHelpers.h"
#include "Engine/BlueprintGeneratedClass.h"
#include "Engine/Canvas.h"
#include "Engine/SCS_Node.h"
#include "Engine/SimpleConstructionScript.h"
#include "Engine/StaticMesh.h"
#include "Inventory/KRInventoryComponent.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRRecipe.h"
#include "SetValue.h"
#include "UObject/ContentFiles.h"
#include "UObject/StrongObjectPtr.h"

namespace
{
	const TCHAR* const Depot = TEXT("Buildables/Build_Depot");
	const TCHAR* const Trestle = TEXT("/Tests/Buildables/Build_Trestle");
	const FVector Here(1000, 0, 0);
	const FVector There(2000, 0, 0);

	class Buildable : public FBuildingFixture
	{
	public:
		static void SetUpTestSuite()
		{
			// Runs once before the tests of the suite. Paths such as /BuildableTests/Fountain
			// resolve only after this folder has been mounted under that root.
			FPackageName::RegisterMountPoint(TEXT("/BuildableTests/"), FPaths::ProjectDir() + TEXT("Tests/Buildables/Buildables/Content/"));
		}

		static UKRFactoryConnectionComponent* Port(AActor* Building, const TCHAR* Name) { return FindComponent<UKRFactoryConnectionComponent>(Building, Name); }
		// FindComponentByClass gives the first match, so this suits buildings with a single
		// inventory, and it gives null for a building without one.
		static UKRInventoryComponent* InventoryOf(AActor* Building) { return Building->FindComponentByClass<UKRInventoryComponent>(); }
		// Item(TEXT("Clay")) loads Items/Desc_Clay, so callers pass the bare item name.
		static UClass* Item(const TCHAR* Name) { return LoadContentClass(FString(TEXT("Items/Desc_")) + Name); }
		static int32 CountOf(UWorld* World, UClass* Class) { return AKRBuildableSubsystem::Get(World)->GetBuildableCount(Class); }

		// Adds a component to a building that has already been spawned. The actor owns it as its
		// outer, but it is not attached to the root. Name must not be taken yet on that actor.
		template<class T> static T* AddComponent(AActor* Actor, const TCHAR* Name)
		{
			T* const Component = NewObject<T>(Actor, Name);
			Component->RegisterComponent();
			return Component;
		}

		/** Returns text like "Desc_Clay_C 10, Desc_TinOre_C 5". */
		static FString Describe(const TArray<FItemAmount>& Amounts)
		{
			// The amounts keep the order of the array, so a comparison with this text also checks
			// the order. An empty array gives an empty text.
			return FString::JoinBy(
				Amounts, TEXT(", "), [](const FItemAmount& Amount) { return FString::Printf(TEXT("%s %d"), *Amount.ItemClass->GetName(), Amount.Amount); });
		}
	};
}

TEST_F(Buildable, SampleContentLoadsWithoutMistakesAndPassesTheDesignerChecks)
{
	FTestWorld& World = Open();
	// Declared ahead of the load so that warnings from loading, spawning and checking all count in
	// the last line of the test.
	const FLogLines Log;
	EXPECT_EQ(FContentFiles::Get().LoadAll(TEXT("/Game/Buildables/")), 0);
	for (const TCHAR* Name : { Depot, Trestle })
	{
		FString Message;
		EXPECT_TRUE(SpawnBuilding(World, Name)->VerifyDefaults(Message)) << TCHAR_TO_UTF8(*Message);
	}
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
}

TEST_F(Buildable, RegistersWithItsBoundsAndLeavesWhenDestroyed)
{
	FTestWorld& World = Open();
	AKRBuildable* const Building = SpawnBuilding(World, Depot, Here);
	EXPECT_EQ(CountOf(World, Building->GetClass()), 1);
	// The building stands at X 1000, so the depot itself spans -200 to 200 in X and Y and 0 to 300
	// in Z.
	EXPECT_TRUE(Building->GetCachedBounds().Equals(FBox(FVector(800, -200, 0), FVector(1200, 200, 300))))
		<< TCHAR_TO_UTF8(*Building->GetCachedBounds().ToString());
	EXPECT_EQ(Building->GetNumFactoryConnections(), 4);
	EXPECT_EQ(Building->GetNumFactoryOuputConnections(), 2);
	EXPECT_EQ(Building->GetNumPowerConnectionsCached(), 1);

	Building->Destroy();
	// Destroying an actor only marks it as garbage. The memory stays until the next collection, so
	// its class can still be read here.
	EXPECT_EQ(CountOf(World, Building->GetClass()), 0);
}

TEST_F(Buildable, IsRemovedFromTheSubsystemOnlyOnceWhenDismantlingRemovesItEarly)
{
	FTestWorld& World = Open();
	// This one stays standing. The count goes from 2 to 1 when the other is dismantled, and a
	// second removal would show up as a further drop.
	SpawnBuilding<AOpenBuildable>(World);
	AOpenBuildable* const Building = SpawnBuilding<AOpenBuildable>(World);
	Building->mRemoveBuildableFromSubsystemOnDismantle = true;

	IKRDismantleInterface::Execute_Dismantle(Building);
	// The building must drop out of saves at once, even while its actor still exists.
	EXPECT_FALSE(IKRSaveInterface::Execute_ShouldSave(Building));
	// Twenty-two steps of half a second give delayed work after the dismantling time to finish,
	// including a possible second removal.
	Advance(11.0, 0.5f);
	EXPECT_EQ(CountOf(World, AOpenBuildable::StaticClass()), 1);
}

TEST_F(Buildable, DrawnThroughInstancesTakesItsBoundsFromTheirMeshes)
{
	FTestWorld& World = Open();
	UAbstractInstanceDataObject* const Data = NewObject<UAbstractInstanceDataObject>();
	FInstanceData& Instance = Data->Instances.AddDefaulted_GetRef();
	Instance.StaticMesh = LoadObject<UStaticMesh>(nullptr, TEXT("/Game/Buildables/SM_Depot.SM_Depot"));
	// The mesh is 400 wide and deep and 300 high. The negative scale flips it to Z -300 to 0. The
	// offset of 500 puts it at 300 to 700 along the actor's X, which the actor's quarter turn
	// makes the world's Y. Reaching back to the actor then gives Y 0 to 700.
	Instance.RelativeTransform = FTransform(FQuat::Identity, FVector(500, 0, 0), FVector(1, 1, -1));

	AOpenBuildable* const Building = SpawnBuilding<AOpenBuildable>(World, AOpenBuildable::StaticClass(), FTransform(FRotator(0, 90, 0), Here),
		[Data](AOpenBuildable& New)
		{
			New.mCanContainLightweightInstances = true;
			New.mInstanceDataCDO = Data;
			New.mAffectsOcclusion = true;
		});

	// The mesh hangs upside down beside the actor, and the bounds reach back to the actor's location.
	EXPECT_TRUE(Building->GetCachedBounds().Equals(FBox(FVector(800, 0, -300), FVector(1200, 700, 0)), 0.01))
		<< TCHAR_TO_UTF8(*Building->GetCachedBounds().ToString());
	EXPECT_TRUE(Building->ActorHasTag(TEXT("RainOcclusion")));
	EXPECT_EQ(AAbstractInstanceManager::GetInstanceManager(Building)->GetNumInstances(), 1);

	Building->Destroy();
	// The manager is looked up through the world this time, because the building is already
	// destroyed.
	EXPECT_EQ(AAbstractInstanceManager::GetInstanceManager(World.Get())->GetNumInstances(), 0);
}

TEST_F(Buildable, JoinsTheFactoryTickOnlyWhenItsContentAnswersIt)
{
	FTestWorld& World = Open();
	AKRBuildable* const Source = SpawnBuilding(World, Depot);
	AKRBuildable* const Puller = SpawnBuilding(World, Depot, Here);
	// The trestle shows the opposite case: its content has nothing for the factory tick to call,
	// so it must stay out of the group.
	EXPECT_FALSE(SpawnBuilding(World, Trestle, There)->ShouldRegisterToFactoryTickGroup());
	Port(Source, TEXT("Output0"))->SetConnection(Port(Puller, TEXT("Input1")));
	InventoryOf(Source)->AddStack(FInventoryStack(10, Item(TEXT("Clay"))));

	// Three steps of 0.04 seconds move three items, one for each tick of the puller.
	Advance(0.12, 0.04f);
	EXPECT_EQ(InventoryOf(Puller)->GetNumItems(Item(TEXT("Clay"))), 3);

	// Called by hand, so no world time passes. The source holds 10 - 3 = 7 before the two calls
	// and 6 after them, so just one of them moved an item: a tick that only updates viewports must
	// not run the factory.
	Puller->TickFactory(0.04f, LEVELTICK_ViewportsOnly);
	Puller->TickFactory(0.04f, LEVELTICK_All);
	EXPECT_EQ(InventoryOf(Source)->GetNumItems(Item(TEXT("Clay"))), 6);
}

TEST_F(Buildable, ADepotTakesInWhatFitsOntoItsStacksButNothingElseOnceEachSlotHoldsSomething)
{
	FTestWorld& World = Open();
	AKRBuildable* const Source = SpawnBuilding(World, Depot);
	AKRBuildable* const Full = SpawnBuilding(World, Depot, Here);
	Port(Source, TEXT("Output0"))->SetConnection(Port(Full, TEXT("Input1")));
	// Puts one clay into each of the four slots. Clay can still be stacked on top, but there is no
	// empty slot left for another item.
	for (int32 Index = 0; Index < 4; ++Index)
	{
		InventoryOf(Full)->AddStackToIndex(Index, FInventoryStack(1, Item(TEXT("Clay"))));
	}
	// The ore lies in the lower slot on purpose. An item that does not fit must not block the clay
	// behind it.
	InventoryOf(Source)->AddStackToIndex(0, FInventoryStack(5, Item(TEXT("TinOre"))));
	InventoryOf(Source)->AddStackToIndex(1, FInventoryStack(5, Item(TEXT("Clay"))));
	Advance(1);
	// The 4 clay from the start and the 5 from the source make 9.
	EXPECT_EQ(InventoryOf(Full)->GetNumItems(Item(TEXT("Clay"))), 9);
	EXPECT_EQ(InventoryOf(Full)->GetNumItems(Item(TEXT("TinOre"))), 0);
	EXPECT_EQ(InventoryOf(Source)->GetNumItems(Item(TEXT("TinOre"))), 5);
}

TEST_F(Buildable, ContentCanAnswerTheGrabOfAForwardingOutput)
{
	FTestWorld& World = Open();
	UKRFactoryConnectionComponent* const Output = Port(SpawnBuilding(World, TEXT("/BuildableTests/Fountain")), TEXT("Output0"));

	FInventoryItem Grabbed;
	float OffsetBeyond = 0.f;
	// The ore comes from the content's answer to the grab, as nothing was put into an inventory
	// here.
	EXPECT_TRUE(Output->Factory_GrabOutput(Grabbed, OffsetBeyond, Item(TEXT("TinOre"))));
	EXPECT_TRUE(Grabbed.IsOf(Item(TEXT("TinOre"))));

	TArray<FInventoryItem> Peeked;
	// Grab and peek are answered separately. The same output that just handed out ore has nothing
	// to show to a peek.
	EXPECT_FALSE(Output->Factory_PeekOutput(Peeked, nullptr));
}

TEST_F(Buildable, CostsItsRecipeOncePerSegment)
{
	const struct
	{
		float Length, Segment;
		int32 Expected;
	} Cases[] = { { 1000, 0, 1 }, { 1000, -5, 1 }, { 0, 1000, 1 }, { 1400, 1000, 1 }, { 1500, 1000, 2 }, { 2500, 1000, 3 }, { 3600, 1000, 4 } };
	for (const auto& Case : Cases)
	{
		EXPECT_EQ(AKRBuildable::GetCostMultiplierForLength(Case.Length, Case.Segment), Case.Expected) << Case.Length << " / " << Case.Segment;
	}
}

TEST_F(Buildable, KnowsItsRecipeItsCostAndItsSolidStock)
{
	FTestWorld& World = Open();
	UClass* const Recipe = LoadContentClass(TEXT("Buildables/Recipe_Depot"));
	AKRBuildable* const Building = SpawnBuilding(World, Depot);
	// Clears the recipe first, so that the null case is tested whatever the spawn has set.
	Building->SetBuiltWithRecipe(nullptr);
	EXPECT_EQ(Building->GetBuiltWithDescriptor().Get(), nullptr);
	Building->SetBuiltWithRecipe(Recipe);
	EXPECT_EQ(Building->GetBuiltWithDescriptor().Get(), LoadContentClass(TEXT("Buildables/Desc_Depot")));

	// The two stacks of ore lie in separate slots with a gap between them and must be added up to
	// 7. The water must be left out of the list, however much of it there is.
	InventoryOf(Building)->AddStackToIndex(0, FInventoryStack(5, Item(TEXT("TinOre"))));
	InventoryOf(Building)->AddStackToIndex(1, FInventoryStack(1000, Item(TEXT("Water"))));
	InventoryOf(Building)->AddStackToIndex(3, FInventoryStack(2, Item(TEXT("TinOre"))));
	TArray<FItemAmount> Cost, Stock;
	Building->Stat_Cost(Cost);
	Building->Stat_StockInventory(Stock);
	EXPECT_EQ(Describe(Cost), TEXT("Desc_TinPlate_C 6, Desc_Clay_C 10"));
	EXPECT_EQ(Describe(Stock), TEXT("Desc_TinOre_C 7"));

	EXPECT_EQ(AKRBuildable::GetBuildableClassFromRecipe(Recipe).Get(), Building->GetClass());
	EXPECT_EQ(AKRBuildable::GetBuildableClassFromRecipe(nullptr).Get(), nullptr);
	// The base recipe class is a valid class but leads to no building, so it must give null just
	// like a missing recipe.
	EXPECT_EQ(AKRBuildable::GetBuildableClassFromRecipe(UKRRecipe::StaticClass()).Get(), nullptr);
}

TEST_F(Buildable, DesignerChecksNameTheMistake)
{
	using enum EFactoryConnectionDirection;
	FTestWorld& World = Open();
	const struct
	{
		const TCHAR* Name;
		EFactoryConnectionDirection Direction;
		const TCHAR* ProperName; // Null if the name is fine.
	} Cases[] = {
		{ TEXT("ConveyorInput0"), FCD_INPUT, nullptr },
		{ TEXT("input12"), FCD_INPUT, nullptr },
		{ TEXT("Any3"), FCD_ANY, nullptr },
		{ TEXT("SnapOnly0"), FCD_SNAP_ONLY, nullptr },
		{ TEXT("ConveyorIn1"), FCD_INPUT, TEXT("(Conveyor)Input{id}") },
		{ TEXT("Output"), FCD_OUTPUT, TEXT("(Conveyor)Output{id}") },
		{ TEXT("Input0"), FCD_OUTPUT, TEXT("(Conveyor)Output{id}") },
		{ TEXT("PipeAny3"), FCD_ANY, TEXT("(Conveyor)Any{id}") },
	};
	for (const auto& Case : Cases)
	{
		// A new building for each row keeps a bad port from one row out of the checks of the next.
		AKRBuildable* const Building = SpawnBuilding<AOpenBuildable>(World);
		AddComponent<UKRFactoryConnectionComponent>(Building, Case.Name)->SetDirection(Case.Direction);
		FString Message;
		EXPECT_EQ(Building->VerifyDefaults(Message), !Case.ProperName) << TCHAR_TO_UTF8(Case.Name);
		// A mistake has to be reported with both the offending name and the proper pattern. A good
		// name must leave the message empty.
		EXPECT_TRUE(Case.ProperName ? Message.Contains(Case.ProperName) && Message.Contains(Case.Name) : Message.IsEmpty()) << TCHAR_TO_UTF8(*Message);
	}

	AKRBuildable* const Building = SpawnBuilding<AOpenBuildable>(World);
	// The good rows above show that a bare building passes, so this failure comes from the added
	// box alone.
	AddComponent<UBoxComponent>(Building, TEXT("clearance"));
	FString Message;
	EXPECT_FALSE(Building->VerifyDefaults(Message));
	EXPECT_TRUE(Message.StartsWith(TEXT("Legacy clearance component found!")));
}

TEST_F(Buildable, DebugDisplayListsThePortsOnlyForItsCategory)
{
	FTestWorld& Server = Open();
	AKRBuildable* const Building = SpawnBuilding(Server, Depot, Here);
	AKRBuildable* const Neighbour = SpawnBuilding(Server, Depot, There);
	Port(Building, TEXT("Output0"))->SetConnection(Port(Neighbour, TEXT("Input0")));
	UCanvas* const Canvas = NewObject<UCanvas>();
	float YL = 0.f, YPos = 0.f;

	// The canvas is used again below, so this check also proves that the text found there comes
	// from the second call.
	Building->DisplayDebug(Canvas, FDebugDisplayInfo({ FName(TEXT("Power")) }, {}), YL, YPos);
	EXPECT_TRUE(Canvas->DisplayDebugManager.GetDrawnStrings().IsEmpty());

	Building->DisplayDebug(Canvas, FDebugDisplayInfo({ FName(TEXT("FactoryConnections")) }, {}), YL, YPos);
	const FString Text = FString::Join(Canvas->DisplayDebugManager.GetDrawnStrings(), TEXT(""));
	EXPECT_TRUE(Text.Contains(TEXT("Input0 (0)")) && Text.Contains(TEXT("Output1 (3)"))) << TCHAR_TO_UTF8(*Text);
	EXPECT_TRUE(Text.Contains(TEXT("Output No Item")));

	// A client knows which ports are linked, but neither with what nor what they offer.
	FTestWorld& Client = OpenClient(Server);
	// Replication takes some time, and the building found here is dereferenced below, so the test
	// has to stop if it never arrives.
	ASSERT_TRUE(AdvanceUntil([&] { return FindBuildableAt(Client, Here) != nullptr; }));
	UCanvas* const ClientCanvas = NewObject<UCanvas>();
	const FLogLines Log;
	FindBuildableAt(Client, Here)->DisplayDebug(ClientCanvas, FDebugDisplayInfo({ FName(TEXT("FactoryConnections")) }, {}), YL, YPos);
	const FString ClientText = FString::Join(ClientCanvas->DisplayDebugManager.GetDrawnStrings(), TEXT(""));
	EXPECT_TRUE(ClientText.Contains(TEXT("Output1 (3)")) && !ClientText.Contains(TEXT("No Item"))) << TCHAR_TO_UTF8(*ClientText);
	// The line break in front matters. Contains ignores case by default, so without it "Not
	// connected" alone would satisfy both searches.
	EXPECT_TRUE(ClientText.Contains(TEXT("\nConnected\n")) && ClientText.Contains(TEXT("\nNot connected\n"))) << TCHAR_TO_UTF8(*ClientText);
	// The client must not even try to peek, as a failed attempt would end up in the log.
	EXPECT_FALSE(Log.Contains(TEXT("failed to peek")));
}

TEST_F(Buildable, ReachesALateClientWithWhatItWasBuiltWithAndGoesThereToo)
{
	FTestWorld& Server = Open();
	UClass* const Recipe = LoadContentClass(TEXT("Buildables/Recipe_Depot"));
	AKRBuildable* const Building = SpawnBuilding(Server, Depot, Here,
		[Recipe](AKRBuildable& New)
		{
			New.SetBuiltWithRecipe(Recipe);
			New.SetNetConstructionID({ 2, 7, 9 });
			New.GetCustomizationData_Native().PatternRotation = 3;
		});
	// The client joins only after the values have been set, so it has to receive them as the state
	// of an existing building and not as changes.
	Advance(1.0);

	FTestWorld& Client = OpenClient(Server);
	ASSERT_TRUE(AdvanceUntil([&] { return CountOf(Client, Building->GetClass()) == 1; }, 5.0));
	AKRBuildable* const Seen = FindBuildingAt(Client, Here);
	ASSERT_TRUE(Seen);
	EXPECT_EQ(Seen->GetBuiltWithRecipe().Get(), Recipe);
	EXPECT_EQ(Seen->GetNetConstructionID().Client_ID, 9);
	EXPECT_EQ(Seen->GetCustomizationData_Native().PatternRotation, 3);

	Advance(5.0); // The building is dormant by now.
	// Fetched beforehand because the building may be destroyed and collected while the lambda
	// below is still waiting.
	UClass* const Class = Building->GetClass();
	IKRDismantleInterface::Execute_Dismantle(Building);
	EXPECT_TRUE(AdvanceUntil([&] { return !FindBuildingAt(Client, Here) && CountOf(Client, Class) == 0; }, 15.0));
}

TEST_F(Buildable, ComesBackFromASaveWithItsRecipeDesignerAndProxy)
{
	FTestWorld& World = Open();
	ATestDesigner* const Designer = SpawnBuilding<ATestDesigner>(World);
	AKRBlueprintProxy* const Proxy = World->SpawnActor<AKRBlueprintProxy>();
	// Spawned inside the designer so that the save also has to bring back this link.
	SpawnBuilding(World, Trestle, There, [Designer](AKRBuildable& New) { New.SetInsideBlueprintDesigner(Designer); });
	AKRBuildable* const Building = SpawnBuilding(World, Depot, Here,
		[Proxy](AKRBuildable& New)
		{
			New.SetBuiltWithRecipe(LoadContentClass(TEXT("Buildables/Recipe_Depot")));
			// The variant differs from the building's own class, so a fallback to that class after
			// loading would be noticed.
			New.SetOriginalBuildableVariant(LoadContentClass(Trestle));
			New.SetBlueprintProxy(Proxy);
			New.PlayBuildEffects(Proxy);
			New.GetCustomizationData_Native().OverrideColorData.PrimaryColor = FLinearColor::Green;
		});
	Save(World);
	// The proxy was handed in as instigator of the build effects and must be let go of by the time
	// the save is done.
	EXPECT_EQ(Building->GetBuildEffectInstigator(), nullptr);

	FTestWorld& Loaded = Restart(World);
	// Pointers from before the restart belong to the old world, so the buildings are found again
	// by their location.
	AKRBuildable* const Again = FindBuildingAt(Loaded, Here);
	ASSERT_TRUE(Again && Again->GetBlueprintProxy());
	EXPECT_EQ(Again->GetBuiltWithRecipe().Get(), LoadContentClass(TEXT("Buildables/Recipe_Depot")));
	EXPECT_EQ(Again->GetOriginalBuildableVariant().Get(), LoadContentClass(Trestle));
	EXPECT_EQ(Again->GetCustomizationData_Native().OverrideColorData.PrimaryColor, FLinearColor::Green);
	EXPECT_EQ(CountOf(Loaded, Again->GetClass()), 1);

	const AKRBuildable* const Inside = FindBuildingAt(Loaded, There);
	ASSERT_TRUE(Inside);
	EXPECT_TRUE(Inside->IsBuildableInsideBlueprintDesigner());
	// A building inside a designer exists in the world but is not counted by the subsystem.
	EXPECT_EQ(CountOf(Loaded, Inside->GetClass()), 0);

	// The building has registered with its proxy again, so the proxy goes with it.
	AKRBlueprintProxy* const LoadedProxy = Again->GetBlueprintProxy();
	EXPECT_EQ(LoadedProxy->GetBuildables().Num(), 1);
	Again->Destroy();
	EXPECT_FALSE(IsValid(LoadedProxy));
}

TEST_F(Buildable, InsideADesignerReportsToTheDesignerAndDoesNotRun)
{
	FTestWorld& World = Open();
	ATestDesigner* const Designer = SpawnBuilding<ATestDesigner>(World);
	// A depot outside the designer sets the count to 1. Building the inner one must not raise it,
	// and destroying the inner one must not lower it.
	SpawnBuilding(World, Depot, There);
	AKRBuildable* const Inside = SpawnBuilding(World, Depot, Here, [Designer](AKRBuildable& New) { New.SetInsideBlueprintDesigner(Designer); });
	Designer->OnBuildableConstructedInsideDesigner(Inside);
	EXPECT_EQ(CountOf(World, Inside->GetClass()), 1);

	Inside->Destroy();
	EXPECT_TRUE(Designer->GetBuildablesInBlueprintDesigner().IsEmpty());
	EXPECT_EQ(CountOf(World, Inside->GetClass()), 1);
}

TEST_F(Buildable, BlueprintKeepsOnlyLinksThatStayInTheDesignerAndPointBack)
{
	FTestWorld& World = Open();
	ATestDesigner* const Designer = SpawnBuilding<ATestDesigner>(World);
	const struct
	{
		bool bFirstInside, bSecondInside, bPointsBack, bKept;
	} Cases[] = { { true, true, true, true }, { false, false, true, true }, { true, false, true, false }, { false, true, true, false },
		{ true, true, false, false } };
	for (const auto& Case : Cases)
	{
		AKRBuildable* const First = SpawnBuilding(World, Depot);
		AKRBuildable* const Second = SpawnBuilding(World, Depot);
		UKRPipeConnectionComponent* const Pipe = AddComponent<UKRPipeConnectionComponent>(First, TEXT("Pipe"));
		Pipe->SetConnection(AddComponent<UKRPipeConnectionComponent>(Second, TEXT("Pipe")));
		Port(First, TEXT("Output0"))->SetConnection(Port(Second, TEXT("Input0")));

		// Only damaged data can hold such links, so they are made behind the back of SetConnection.
		MoveIntoDesigner(First, Case.bFirstInside ? Designer : nullptr);
		MoveIntoDesigner(Second, Case.bSecondInside ? Designer : nullptr);
		for (UObject* Partner : TArray<UObject*>{ Pipe->GetConnection(), Port(Second, TEXT("Input0")) })
		{
			if (!Case.bPointsBack)
			{
				// Clears only the partner's end. The first building still points at it, which
				// leaves a link in one direction.
				SetValue(Partner, TEXT("mConnectedComponent"), nullptr);
			}
		}

		// Called on the first building alone, so it has to judge both of its links by looking at
		// the partner.
		First->PreSerializedToBlueprint();
		// Case is a reference into the array, so the difference of the addresses is the row
		// number.
		EXPECT_EQ(Port(First, TEXT("Output0"))->IsConnected(), Case.bKept) << &Case - Cases;
		EXPECT_EQ(Pipe->IsConnected(), Case.bKept) << &Case - Cases;
	}
}

TEST_F(Buildable, FromABlueprintStartsHiddenAndWithoutPipeNetworkOnlyInTheGameWorld)
{
	FTestWorld& World = Open();
	for (const bool bIsBlueprintWorld : { true, false })
	{
		const AKRBuildable* const Building = SpawnBuilding(World, Depot, Here,
			[bIsBlueprintWorld](AKRBuildable& New)
			{
				UKRPipeConnectionComponent* const Pipe = NewObject<UKRPipeConnectionComponent>(&New);
				Pipe->SetPipeNetworkID(12);
				New.PostSerializedFromBlueprint(bIsBlueprintWorld);
				// The network ID survives in a blueprint world but is reset to INDEX_NONE in the
				// game world.
				EXPECT_EQ(Pipe->GetPipeNetworkID(), bIsBlueprintWorld ? 12 : INDEX_NONE);
			});
		EXPECT_EQ(Building->IsHidden(), !bIsBlueprintWorld);
	}
}

TEST_F(Buildable, OpensItsScreenForALocalPlayerUntilItIsDismantled)
{
	FTestWorld& World = Open(FString(), { NM_Standalone });
	AKRCharacterPlayer* const Character = World->SpawnActor<AKRCharacterPlayer>();
	AKRBuildable* const Building = SpawnBuilding(World, Depot, Here);
	FUseState State;
	IKRUseableInterface::Execute_UpdateUseState(Building, Character, Here, nullptr, State);
	EXPECT_TRUE(IKRUseableInterface::Execute_IsUseable(Building) && UKRUseState::CanUseInState(State.State));
	EXPECT_FALSE(IKRUseableInterface::Execute_IsUseable(SpawnBuilding(World, Trestle)));

	EXPECT_EQ(IKRUseableInterface::Execute_GetLookAtDecription(Building, Character, State).ToString(), TEXT("Press [N/A] to configure Depot"));
	IKRUseableInterface::Execute_OnUse(Building, Character, State); // Without a controller there is nobody to show a screen to.

	AKRPlayerController* const Controller = World->SpawnActor<AKRPlayerController>();
	Controller->Possess(Character);
	// Builds a class on top of the recording HUD whose OpenInteractUI event leads to the native
	// function Open, so the test can read from Opened which objects a screen was requested for.
	ARecordingHUD* const HUD = World->SpawnActor<ARecordingHUD>(MakeContentClass(
		TEXT("RecordingHUD_C"), ARecordingHUD::StaticClass(), { { TEXT("OpenInteractUI"), TEXT("/Script/TestBuildables.RecordingHUD:Open") } }));
	// The HUD was spawned by hand, so the controller has to be told about it.
	Controller->MyHUD = HUD;
	IKRUseableInterface::Execute_OnUse(Building, Character, State);
	EXPECT_EQ(HUD->Opened, TArray<UObject*>{ Building });

	IKRDismantleInterface::Execute_Dismantle(Building);
	// Calls the native implementation directly. The count must stay at 1, because a dismantled
	// building opens no screen.
	Building->OnUse_Implementation(Character, State);
	EXPECT_EQ(HUD->Opened.Num(), 1);
}

TEST_F(Buildable, ListsEachInteractingPlayerOnceAndForgetsThoseWhoAreGone)
{
	using FPlayers = TArray<TObjectPtr<AKRCharacterPlayer>>;
	FTestWorld& World = Open();
	AOpenBuildable* const Building = SpawnBuilding<AOpenBuildable>(World);
	Building->mToggleDormancyOnInteraction = true;
	AKRCharacterPlayer* const Ada = World->SpawnActor<AKRCharacterPlayer>();
	AKRCharacterPlayer* const Ben = World->SpawnActor<AKRCharacterPlayer>();
	const FLogLines Log;
	EXPECT_NE(Building->NetDormancy, DORM_Awake);

	IKRUseableInterface::Execute_RegisterInteractingPlayer(Building, Ada);
	// The second registration must leave a single entry and one warning in the log. Ben was never
	// registered, so removing him changes nothing but is logged as well.
	IKRUseableInterface::Execute_RegisterInteractingPlayer(Building, Ada);
	IKRUseableInterface::Execute_UnregisterInteractingPlayer(Building, Ben);
	EXPECT_EQ(Building->GetInteractingPlayers(), FPlayers{ Ada });
	EXPECT_EQ(Log.Count(TEXT("is already registered")), 1);
	EXPECT_EQ(Log.Count(TEXT("is not registered")), 1);

	Ada->Destroy();
	// Ada was destroyed without unregistering. Her entry is cleared out when the next player
	// registers, so the list holds Ben alone.
	IKRUseableInterface::Execute_RegisterInteractingPlayer(Building, Ben);
	EXPECT_EQ(Building->GetInteractingPlayers(), FPlayers{ Ben });
	EXPECT_EQ(Log.Count(TEXT("forgot to unregister?")), 1);

	IKRUseableInterface::Execute_UnregisterInteractingPlayer(Building, Ben);
	EXPECT_TRUE(Building->GetInteractingPlayers().IsEmpty());
	// The building is still awake right after the last player has left.
	EXPECT_EQ(Building->NetDormancy, DORM_Awake);
}

TEST_F(Buildable, CombinesItsValidClearanceBoxesInItsOwnFrame)
{
	AKRBuildable* const Building = SpawnBuilding(Open(), Trestle, Here);
	FKRClearanceData Invalid;
	// The box of this entry is never set. If it were counted all the same, the offset of 9000
	// would stretch the combined box far beyond the trestle.
	Invalid.RelativeTransform.SetLocation(FVector(9000, 0, 0));
	Building->AddClearanceData(Invalid);

	// The crossbar is turned by a quarter, so it reaches out along Y.
	const FBox Combined = Building->GetCombinedClearanceBox();
	// The trestle stands at X 1000, yet the box is centred on zero, as it is given relative to the
	// building.
	EXPECT_TRUE(Combined.Equals(FBox(FVector(-50, -200, 0), FVector(50, 200, 400)), 0.01)) << TCHAR_TO_UTF8(*Combined.ToString());

	TArray<FKRClearanceData> Boxes = { Invalid };
	IKRClearanceInterface::Execute_GetClearanceData(Building, Boxes);
	ASSERT_EQ(Boxes.Num(), 4);
	EXPECT_EQ(Boxes[2].Type, EClearanceType::CT_Soft);

	Building->ResetClearanceData();
	// With only an invalid box left, the result must be invalid too and not an empty box at the
	// origin.
	Building->AddClearanceData(Invalid);
	EXPECT_FALSE(Building->GetCombinedClearanceBox().IsValid);
}

TEST_F(Buildable, AndItsHologramGetTheAttachmentPointsMeantForThem)
{
	FTestWorld& World = Open();
	AKRBuildable* const Building = SpawnBuilding(World, Trestle, Here);
	TArray<const FKRAttachmentPoint*> Points;
	Building->GetAttachmentPoints(Points);
	ASSERT_EQ(Points.Num(), 2);
	EXPECT_EQ(Points[0]->RelativeTransform.GetLocation(), FVector(0, 0, 400));
	EXPECT_EQ(Points[1]->RelativeTransform.GetLocation(), FVector(0, 200, 375));
	EXPECT_EQ(Points[0]->Owner.Get(), Building);

	// Spawning is deferred and never finished, so BeginPlay does not run for the hologram.
	ATestHologram* const Hologram = World->SpawnActorDeferred<ATestHologram>(ATestHologram::StaticClass(), FTransform::Identity);
	TArray<FKRAttachmentPoint> HologramPoints = { FKRAttachmentPoint() };
	// Asks the default object of the class, since a hologram needs its points before any building
	// exists. The points must name the hologram as their owner.
	GetDefault<AKRBuildable>(Building->GetClass())->CreateAttachmentPointsFromComponents(HologramPoints, Hologram);
	ASSERT_EQ(HologramPoints.Num(), 2);
	EXPECT_EQ(HologramPoints[1].RelativeTransform.GetLocation(), FVector::ZeroVector);
	EXPECT_EQ(HologramPoints[1].Owner.Get(), Hologram);
	EXPECT_TRUE(HologramPoints[1].CanAttachTo(*Points[0]));
}

TEST_F(Buildable, AttachmentPointsSnapByType)
{
	UClass* const Peg = LoadContentClass(TEXT("Buildables/AttachmentType_Peg"));
	UClass* const Socket = LoadContentClass(TEXT("Buildables/AttachmentType_Socket"));
	UClass* const Left = LoadContentClass(TEXT("/BuildableTests/RailLeft"));
	UClass* const Right = LoadContentClass(TEXT("/BuildableTests/RailRight"));
	const struct
	{
		UClass* From;
		UClass* To;
		bool bAttaches;
	} Cases[] = { { nullptr, Socket, true }, { Socket, nullptr, true }, { Socket, Socket, true }, { Peg, Socket, true }, { Socket, Peg, false },
		{ Left, Right, true }, { Left, URailAttachmentType::StaticClass(), true }, { Left, Socket, false }, { Peg, Left, false } };
	for (const auto& Case : Cases)
	{
		FKRAttachmentPoint From, To;
		From.Type = Case.From;
		To.Type = Case.To;
		EXPECT_EQ(From.CanAttachTo(To), Case.bAttaches) << TCHAR_TO_UTF8(*GetNameSafe(Case.From)) << " to " << TCHAR_TO_UTF8(*GetNameSafe(Case.To));
		// Two separate sockets attach to each other, but a point must never attach to itself,
		// whatever its type.
		EXPECT_FALSE(From.CanAttachTo(From));
	}
}

TEST_F(Buildable, ConstructionScriptHoldsOnlyTheComponentsThatItsClassAdds)
{
	// A plain local pointer would not keep the class alive through the collection below. The
	// collection shows that the script still holds its nodes once everything unreferenced is gone.
	const TStrongObjectPtr<UBlueprintGeneratedClass> Taller(CastChecked<UBlueprintGeneratedClass>(LoadContentClass(TEXT("/BuildableTests/TallerDeco"))));
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);

	const USimpleConstructionScript& Script = *Taller->SimpleConstructionScript;
	ASSERT_EQ(Script.GetAllNodes().Num(), 2);
	ASSERT_EQ(Script.GetRootNodes().Num(), 1);
	// TopSocket belongs to the parent class, so the script refers to it by name only and does not
	// list it among its own nodes.
	EXPECT_EQ(Script.GetRootNodes()[0]->ParentComponentOrVariableName, FName(TEXT("TopSocket")));
	EXPECT_EQ(Script.FindParentNode(Script.FindSCSNode(TEXT("Hand"))), Script.GetRootNodes()[0]);

	const USCS_Node* const Inherited = CastChecked<UBlueprintGeneratedClass>(Taller->GetSuperClass())->SimpleConstructionScript->FindSCSNode(TEXT("TopSocket"));
	EXPECT_EQ(CastChecked<USceneComponent>(Inherited->ComponentTemplate)->GetRelativeLocation().Z, 400.0);
	// The child class overrides the height without touching the parent's template: 400 stays in
	// the parent, and asking on behalf of the child gives 800.
	EXPECT_EQ(CastChecked<USceneComponent>(Inherited->GetActualComponentTemplate(Taller.Get()))->GetRelativeLocation().Z, 800.0);

	EXPECT_EQ(AKRDecorationTemplate::GetComponentsFromSubclass<UKRAttachmentPointComponent>(Taller.Get()).Num(), 1);
	// A native class has no construction script, so it gives an empty list, as does null.
	EXPECT_TRUE(AKRDecorationTemplate::GetComponentsFromSubclass<USceneComponent>(AKRDecorationTemplate::StaticClass()).IsEmpty());
	EXPECT_TRUE(AKRDecorationTemplate::GetComponentsFromSubclass<USceneComponent>(nullptr).IsEmpty());
}
