/*
 * Checks what surrounds the placing of a building: hologram previews, construction IDs, the
 * objects that buildings share, and the latent wait nodes that scripts use. The preview tests open
 * a world, some with a client joined to it, and work on sample classes, part of them from content
 * mounted for the suite. The wait tests start latent nodes on an AWaitingScript, advance the
 * world, and read from its Resumed list which nodes have fired and in which order.
 */
#include "CustomizationFixture.h"
#include "CustomizationTypes.h"

#include "Character/KRCharacterPlayer.h"
#include "Equipment/KRBuildGun.h"
#include "Factory/KRBuildEffectActor.h"
#include "Hologram/KRComponentHelpers.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Rendering/KRColoredInstanceManager.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "SetValue.h"
#include "StateOf.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"

#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Components/ScrollBox.h"
#include "Engine/Engine.h"
#include "Engine/GameInstance.h"
#include "EngineUtils.h"
#include "Materials/MaterialInterface.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(CustomizationTypes)

namespace
{
	using FLibrary = UKRBlueprintFunctionLibrary;

	class Previews : public FBuildingFixture
	{
	public:
		// Runs once before the first test of the suite. Without the mount point, a path such as
		// /CustomizationTests/LongMast would not lead to the test's own content folder.
		static void SetUpTestSuite()
		{
			FPackageName::RegisterMountPoint(TEXT("/CustomizationTests/"), FPaths::ProjectDir() + TEXT("Tests/Factory/Customization/Content/"));
		}
	};
	using Waits = FBuildingFixture;

	/** Copies the components of a class into a new actor, but for the one with the skipped name. */
	AActor* CopyClass(UWorld* World, UClass* Class, FName Skipped = FName())
	{
		AActor* const Preview = World->SpawnActor<AActor>();
		USceneComponent* const Root = NewObject<USceneComponent>(Preview, TEXT("PreviewRoot"));
		Root->SetMobility(EComponentMobility::Static);
		Preview->SetRootComponent(Root);
		Root->RegisterComponent();
		// The copy returned here comes back as the Parent of the template's children. A null
		// result for the arm therefore leaves out what is attached to it as well.
		const auto Duplicate = [&](USceneComponent* Parent, UActorComponent* Template, const FName& Name, const FName& Socket) -> USceneComponent*
		{
			if (Name == Skipped)
			{
				return nullptr;
			}
			// The copy is a plain scene component whatever the template's class is, so a preview
			// has names, transforms and attachments but no meshes.
			USceneComponent* const Copy = NewObject<USceneComponent>(Preview, Name);
			Copy->SetRelativeTransform(CastChecked<USceneComponent>(Template)->GetRelativeTransform());
			// SetupAttachment is meant for components that are not registered yet, and registering
			// then completes the attachment, so these two calls must keep their order.
			Copy->SetupAttachment(Parent, Socket);
			Copy->RegisterComponent();
			return Copy;
		};
		KRComponentHelpers::DuplicateComponents(Class, Root, KRComponentHelpers::FComponentDuplicator::CreateLambda(Duplicate));
		return Preview;
	}

	// The link serves both as the linkage handed to Resume and as the node's UUID. Latent actions
	// are told apart by target and UUID, so two calls with the same Script and Link stand for one
	// node.
	FLatentActionInfo Node(AWaitingScript* Script, int32 Link) { return FLatentActionInfo(Link, Link, TEXT("Resume"), Script); }
}

TEST_F(Previews, TheCopyOfAClassMatchesASpawnedActor)
{
	FTestWorld& World = Open();
	UClass* const Class = LoadContentClass(TEXT("/CustomizationTests/LongMast"));
	const TInlineComponentArray<USceneComponent*> Originals(SpawnBuilding(World, Class));
	AActor* const Preview = CopyClass(World, Class);

	ASSERT_EQ(Originals.Num(), 6);
	for (const USceneComponent* Original : Originals)
	{
		const USceneComponent* const Copy = FindComponent<USceneComponent>(Preview, *Original->GetName());
		ASSERT_TRUE(Copy) << TCHAR_TO_UTF8(*Original->GetName());
		EXPECT_TRUE(Copy->GetComponentTransform().Equals(Original->GetComponentTransform()));
		// The building's own root has no parent, but its copy hangs below the additional
		// PreviewRoot.
		EXPECT_EQ(Copy->GetAttachParent()->GetName(), Original->GetAttachParent() ? Original->GetAttachParent()->GetName() : FString(TEXT("PreviewRoot")));
	}

	// A full preview has seven components: six copies and PreviewRoot. Without the arm, the lamp
	// and the flag, four are left.
	EXPECT_EQ(TInlineComponentArray<USceneComponent*>(CopyClass(World, Class, TEXT("Arm"))).Num(), 4) << "The lamp and the flag go with the arm.";
	// This is only one fewer than seven, so skipping the class's root does not drop the root's
	// children.
	EXPECT_EQ(TInlineComponentArray<USceneComponent*>(CopyClass(World, Class, TEXT("RootComponent"))).Num(), 6);
}

TEST_F(Previews, AClassListsItsTemplatesWithTheirParents)
{
	TArray<UActorComponent*> Meshes;
	TMap<USceneComponent*, FKRComponentParentAttachmentInfo> Parents;
	FLibrary::GetAllComponentsInClass(LoadContentClass(TEXT("/CustomizationTests/LongMast")), UMeshComponent::StaticClass(), Meshes, Parents);

	// A wrong count has to end the test here, because the lines below index the array up to 3.
	ASSERT_EQ(Meshes.Num(), 4);
	EXPECT_EQ(Meshes[0]->GetName(), TEXT("BuildingMeshProxy"));
	EXPECT_EQ(Meshes[1]->GetName(), TEXT("Flag_GEN_VARIABLE"));
	EXPECT_EQ(Parents[Cast<USceneComponent>(Meshes[1])].ParentComponent->GetRelativeLocation().X, 300) << "The parent is the subclass's own arm.";
	EXPECT_FALSE(Parents.Contains(Cast<USceneComponent>(Meshes[2]))) << "The lamp is a child within its script.";
	EXPECT_EQ(Parents[Cast<USceneComponent>(Meshes[3])].ParentComponent->GetName(), TEXT("RootComponent"));
}

TEST_F(Previews, SerialNumbersSkipTheValuesThatMeanNone)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	// 70,000 rounds go beyond the 16-bit range, so both counters start again within the loop.
	for (int32 Count = 0; Count < 70'000; ++Count)
	{
		FNetConstructionID ID = AKRBuildableSubsystem::Get(Client.Get())->GetNewNetConstructionID();
		AKRBuildableSubsystem::Get(Server.Get())->GetNewNetConstructionID(ID);
		// The client's part runs from 1 to 65,534: Count 65,533 gives 65,534, and Count 65,534
		// gives 1 again.
		ASSERT_EQ(ID.Client_ID, Count % 65'534 + 1);
		// The server's part also uses 65,535, so its cycle is one longer and the two parts differ
		// from Count 65,534 on.
		ASSERT_EQ(ID.Server_ID, Count % 65'535 + 1);
	}
}

TEST_F(Previews, APendingHologramGoesWithItsBuildingOrAfterAMinute)
{
	UClass* const HouseClass = LoadContentClass(TEXT("Buildables/Build_Stilthouse"));
	HouseClass->AddToRoot(); // Opening a world collects garbage, which would load the class anew with its old defaults.
	ChangeDefaults<AKRBuildable>(HouseClass)->mHologramClass = APlainHologram::StaticClass();
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	AKRCharacterPlayer* const Builder = CastChecked<AKRCharacterPlayer>(Server->GetFirstPlayerController()->GetPawn());
	// The gun is spawned on the server, and the wait below lasts until its replicated copy exists,
	// since the client's holograms are spawned with a gun of their own world.
	AKRCharacterPlayer::OnPersistentEquipmentActivated.Broadcast(Builder, Server->SpawnActor<AKRBuildGun>());
	ASSERT_TRUE(AdvanceUntil([&] { return bool(TActorIterator<AKRBuildGun>(Client)); }, 5));
	AKRBuildGun* const Gun = *TActorIterator<AKRBuildGun>(Client);

	AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get(Client.Get());
	AKRHologram* const Aimed = AKRHologram::SpawnHologramFromRecipe(LoadContentClass(TEXT("Buildables/Recipe_Stilthouse")), Gun, FVector::ZeroVector);
	ASSERT_TRUE(Aimed);
	// 128 is one more than a signed byte can hold.
	const int32 Slots[] = { 0, 128 };
	TArray<FNetConstructionID> Answered;
	for (const int32 Slot : Slots)
	{
		StateOf(Client.GetPlayer())->SetSlotNum(Slot);
		Answered.Add(Subsystem->GetNewNetConstructionID());
		Subsystem->SpawnPendingConstructionHologram(Answered.Last(), Aimed, Gun);
	}
	// The server never hears of this third ID, so no building answers it and only the time limit
	// can remove its hologram.
	Subsystem->SpawnPendingConstructionHologram(Subsystem->GetNewNetConstructionID(), Aimed, Gun);
	// With the aimed hologram gone, the iterator below counts just the pending ones.
	Aimed->Destroy();
	const auto NumPending = [&]
	{
		int32 Num = 0;
		for (TActorIterator<AKRHologram> It(Client); It; ++It)
		{
			++Num;
		}
		return Num;
	};
	EXPECT_EQ(NumPending(), 3);

	for (FNetConstructionID& ID : Answered)
	{
		// The server completes the ID in place. The house then carries it to the client, where it
		// is matched with the pending hologram. Server IDs 1 and 2 put the houses at X 2000 and
		// 4000.
		AKRBuildableSubsystem::Get(Server.Get())->GetNewNetConstructionID(ID);
		SpawnBuilding(
			Server, TEXT("Buildables/Build_Stilthouse"), FVector(2000.0 * ID.Server_ID, 0, 0), [&](AKRBuildable& House) { House.SetNetConstructionID(ID); });
	}
	Advance(2);
	EXPECT_EQ(NumPending(), 1);

	FLogLines Log;
	// With the 2 seconds above this makes 61, just past the minute.
	Advance(59, 0.25f);
	EXPECT_EQ(NumPending(), 0);
	EXPECT_EQ(Log.Count(TEXT("pending Hologram was timed out")), 1);
}

TEST_F(Previews, ManagersMaterialsAndEffectActorsAreShared)
{
	FTestWorld& World = Open();
	AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get(World.Get());
	const auto NewProxy = [&] { return SpawnBuilding(World, TEXT("Buildables/Build_Door"))->FindComponentByClass<UKRColoredInstanceMeshProxy>(); };
	UKRColoredInstanceManager* const Manager = Subsystem->GetColoredInstanceManager(NewProxy());
	UKRColoredInstanceMeshProxy* const Other = NewProxy();
	EXPECT_EQ(Subsystem->GetColoredInstanceManager(Other), Manager);
	UMaterialInterface* const Material = LoadObject<UMaterialInterface>(nullptr, TEXT("/Game/Customization/Looks.Mat_Festive"));
	Other->SetMaterial(0, Material);
	EXPECT_NE(Subsystem->GetColoredInstanceManager(Other), Manager);

	ChangeDefaults<UKROptimizationSettings>()->mCullDistances.Add(EDistanceCullCategory::KRDDC_NEVERCULL, { 100, 200, 0 });
	// The category's second distance is 200, so a factor of 2 gives 400. A factor of 0 gives 0,
	// which the engine takes as no culling at all.
	for (const auto& [Factor, End] : { std::pair(2.f, 400), { 0.f, 0 } })
	{
		Subsystem->UpdateBuildableCullDistances(Factor);
		EXPECT_EQ(Manager->GetInstanceComponent()->InstanceEndCullDistance, End);
	}

	EXPECT_EQ(Subsystem->GetConveyorBelTrackMaterialFromSpeed(7.8f, Material), Subsystem->GetConveyorBelTrackMaterialFromSpeed(7.85f, Material));
	EXPECT_NE(Subsystem->GetConveyorBelTrackMaterialFromSpeed(7.8f, Material), Subsystem->GetConveyorBelTrackMaterialFromSpeed(8.f, Material));

	const auto Request = [&](bool bSolo)
	{
		AKRBuildEffectActor* Actor = nullptr;
		AKRBuildableSubsystem::RequestBuildEffectActor(Subsystem, Actor, AKRBuildEffectActor::StaticClass(), FTransform::Identity, nullptr, bSolo);
		return Actor;
	};
	const AKRBuildEffectActor* const Shared = Request(false);
	// A solo request gets its own actor and does not replace the shared one, which the next
	// request still returns.
	EXPECT_NE(Request(true), Shared);
	EXPECT_EQ(Request(false), Shared);
	// Sharing ends with the current update, so a request after one tick gets a new actor.
	Tick();
	EXPECT_NE(Request(false), Shared);
}

TEST_F(Waits, FireOnceOnALaterUpdateOrEndWithoutFiring)
{
	FTestWorld& World = Open();
	AWaitingScript* const Script = World->SpawnActor<AWaitingScript>();
	AWaitingScript* const Doomed = World->SpawnActor<AWaitingScript>();
	AKRPlayerController* const Player = CastChecked<AKRPlayerController>(World.Join());
	FLatentActionPredicate IsReady, IsDoomedReady;
	IsReady.BindDynamic(Script, &AWaitingScript::IsReady);
	IsDoomedReady.BindDynamic(Doomed, &AWaitingScript::IsReady);

	AKRPlayerState* PlayerState = nullptr;
	AKRHUD* HUD = nullptr;
	UKRGameUI* GameUI = nullptr;
	FLibrary::WaitForPlayerState(Script, Player, Node(Script, 1), PlayerState);
	// This repeats the node above with the same link. It must not wait twice, so 1 appears only
	// once in Resumed.
	FLibrary::WaitForPlayerState(Script, Player, Node(Script, 1), PlayerState);
	FLibrary::WaitForValidSubsystems(Script, Node(Script, 2));
	FLibrary::WaitForKRHud(Script, Node(Script, 3), HUD);
	FLibrary::WaitForGameUI(Script, Node(Script, 4), GameUI);
	FLibrary::WaitForCondition(Script, Node(Script, 5), IsReady, false);
	FLibrary::WaitForCondition(Script, Node(Script, 6), IsReady, true);
	FLibrary::WaitForCondition(Script, Node(Script, 7), IsDoomedReady, false);
	EXPECT_TRUE(Script->Resumed.IsEmpty());

	Tick();
	EXPECT_EQ(Script->Resumed, TArray<int32>({ 1, 2 }));
	EXPECT_EQ(PlayerState, Player->PlayerState.Get());
	// Of the seven links two have fired and two are pending, so three are over without having
	// fired. Link 5 is among the pending ones, as it fires below.
	EXPECT_EQ(World->GetLatentActionManager().GetNumActionsForObject(Script), 2);

	Script->bReady = Doomed->bReady = true;
	// The predicate of link 7 would now be true, but its object is gone before the next update, so
	// the node ends silently.
	Doomed->Destroy();
	Tick();
	EXPECT_EQ(Script->Resumed, TArray<int32>({ 1, 2, 5 }));
	EXPECT_EQ(World->GetLatentActionManager().GetNumActionsForObject(Script), 0);
}

TEST_F(Waits, AClientFindsItsHUDAndItsGameUIOnceThatIsMade)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	AKRHUD* const HUD = Client.GetPlayer()->GetHUD<AKRHUD>();
	const TObjectPtr<UKRGameUI> GameUI = HUD->GetGameUI();
	ASSERT_TRUE(GameUI);
	// The HUD now looks as if its game UI had not been made yet, which keeps the second node
	// waiting until the pointer is put back.
	SetValue<TObjectPtr<UKRGameUI>>(HUD, TEXT("mGameUI"), nullptr);

	AWaitingScript* const Script = Client->SpawnActor<AWaitingScript>();
	AKRHUD* FoundHUD = nullptr;
	// The nodes write to these variables when they fire, so both must stay in scope for as long as
	// the nodes wait.
	UKRGameUI* FoundGameUI = nullptr;
	FLibrary::WaitForKRHud(Script, Node(Script, 1), FoundHUD);
	FLibrary::WaitForGameUI(Script, Node(Script, 2), FoundGameUI);
	Advance(0.2);
	EXPECT_EQ(Script->Resumed, TArray<int32>({ 1 }));
	EXPECT_EQ(FoundHUD, HUD);

	SetValue(HUD, TEXT("mGameUI"), GameUI);
	Advance(0.2);
	EXPECT_EQ(Script->Resumed, TArray<int32>({ 1, 2 }));
	EXPECT_EQ(FoundGameUI, GameUI);
}

TEST_F(Waits, AClientReturnsToTheMainMenuAloneAndTheHostTakesEverybodyAlong)
{
	FTestWorld& Server = Open();
	FTestWorld& Ada = OpenClient(Server, TEXT("?Name=Ada"));
	FTestWorld& Bob = OpenClient(Server, TEXT("?Name=Bob"));
	// The engine's world context keeps the address of a requested travel here until the travel is
	// carried out.
	const auto IsLeaving = [](const FTestWorld& World) { return !World.GetGameInstance()->GetWorldContext()->TravelURL.IsEmpty(); };

	FLibrary::SendLocalPlayerToMainMenu(Ada.Get());
	EXPECT_TRUE(IsLeaving(Ada));
	Advance(0.2);
	EXPECT_FALSE(IsLeaving(Bob));
	// The host's travel has to reach Bob over the network first, hence the wait of up to 2
	// seconds.
	FLibrary::TravelToMainMenu(Server->GetFirstPlayerController());
	EXPECT_TRUE(AdvanceUntil([&] { return IsLeaving(Bob); }, 2));
}

TEST_F(Waits, AScrollBoxScrollsOnTheSecondTick)
{
	FTestWorld& World = Open();
	// An actor as the outer ties the box to a world, whose ticks the function counts.
	UScrollBox* const Box = NewObject<UScrollBox>(World->SpawnActor<AActor>());
	FLibrary::ScrollToEndAfterTwoTicks(Box);
	Tick();
	EXPECT_FALSE(Box->IsScrolledToEnd());
	Tick();
	EXPECT_TRUE(Box->IsScrolledToEnd());
}
