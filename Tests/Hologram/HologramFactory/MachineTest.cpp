/*
 * Places, snaps, replaces and dismantles machines and conveyor attachments, and checks that the
 * server works out a placement itself instead of relying on what a client sends. The usual path is
 * Hold, an aim at the client's copy of a server building, then Judge for the reasons or Build for
 * the result. Many belt cases then follow the ports of what was built to reach the neighbouring
 * pieces, which change with each cut. Others forge a hologram's fields or send an old message
 * again after the world has changed. Item counts, refunds and connections show whether anything
 * was lost on the way.
 */
#include "Belts.h"
#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildableConveyorAttachment.h"
#include "Buildables/KRBuildableResourceExtractorBase.h"
#include "Buildables/KRBuildableGenerator.h"
#include "Buildables/KRBuildableHubTerminal.h"
#include "Buildables/KRBuildableSplitterSmart.h"
#include "Buildables/KRBuildableTradingPost.h"
#include "Buildables/KRDismantleInterface.h"
#include "Buildables/KRDismantleRefund.h"
#include "Buildables/KRFactoryLegsComponent.h"
#include "Components/BoxComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Hologram/KRTradingPostHologram.h"
#include "Lifts.h"
#include "Lightweights.h"
#include "Machines.h"
#include "Math/RandomStream.h"
#include "FactoryBuilder.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRTutorialIntroManager.h"
#include "Resources/KRResourceNode.h"
#include "Resources/KRWildCardDescriptor.h"
#include "World/KRRiver.h"
#include "SeedOf.h"

namespace
{
	constexpr const TCHAR* SplitterRecipe = TEXT("Conveyors/Recipe_Splitter");
	constexpr const TCHAR* AugerRecipe = TEXT("Extraction/Recipe_Auger");

	/** The centre of the mill pond of the start map, at the surface. */
	const FVector MillPond(-20000, -43000, 250);

	class MachineHolograms : public FFactoryBuilder
	{
	public:
		AKRResourceNodeBase* Node(const TCHAR* Name) const { return FindActor<AKRResourceNodeBase>(Server, Name); }

		// Writes a resource into the client's hologram without aiming at it, so the next message
		// names something the aim never hit. The actor comes from the client's world, as that is
		// where the hologram lives.
		void ForgeResource(const TCHAR* Name)
		{
			AActor* const Resource = FindActor<AActor>(Ada.GetWorld(), Name);
			SetValue(Held(), TEXT("mSnappedExtractableResource"), TScriptInterface<IKRExtractableResourceInterface>(Resource));
		}

		// Offset counts from the actor's location along the world's X axis, not along the spline,
		// so it is a distance on the belt only for a straight one that runs along X.
		void AimAlong(AKRBuildableConveyorBelt* Belt, double Offset) { AimAtPointOf(Belt, Belt->GetActorLocation() + FVector(Offset, 0, 0)); }

		/** Builds two splitters into a slow belt, which hide the piece between them, and returns the second one. */
		const AKRBuildable* HideBelt(const FFactoryCustomizationData& Paint = {})
		{
			AKRBuildableConveyorBelt* const Belt = SpawnBeltRun(Server, SlowBelt, Site + FVector(0, 0, 100), { 1200 })[0];
			// The recipe and the paint are set before the first cut, so that the pieces cut from
			// this belt can take them over.
			Belt->SetBuiltWithRecipe(LoadContentClass(TEXT("Conveyors/Recipe_BeltCanvas")));
			Belt->SetCustomizationData_Native(Paint, false);
			Hold(SplitterRecipe);
			AimAlong(Belt, 500);
			const AKRBuildable* const First = Build();
			Hold(SplitterRecipe);
			// The first splitter cuts the belt, so the second is aimed at the new piece on its
			// output side, 200 from that piece's start. Hold has to run before this aim, because
			// it brings the new piece to the client. Afterwards the input of the returned splitter
			// leads to the hidden piece and its output to the open one.
			AimAlong(CastChecked<AKRBuildableConveyorBelt>(GetOutput(First)->GetConnectedBuildable()), 200);
			return Build();
		}

		/** Replaces the belt that is linked to a port, which the splitter at its other end must not hide. */
		void ReplaceBelt(const UKRFactoryConnectionComponent* Port, const TCHAR* Recipe)
		{
			Unlock({ Recipe });
			Hold(Recipe);
			// The port is asked again for its belt on each call, since a replacement puts a new
			// actor there and an older pointer would lead to the dismantled one.
			AimAlong(CastChecked<AKRBuildableConveyorBelt>(Port->GetConnectedBuildable()), 300);
			Build(Port->GetConnectedBuildable());
		}
	};
}

TEST_F(MachineHolograms, AFloorMayGoWhileAPlayerBuildsOntoIt)
{
	const FLightweightBuildableInstanceRef Floor = BuildLightweight(Server, TEXT("Slab"), Site);
	Hold(TEXT("Machines/Recipe_Smelter"));
	Ada.Gun->AimAt(Site + FVector(100, 0, 50));
	ASSERT_TRUE(Ada.Click());
	// The message is made while the floor still stands and is sent after it has gone, so the
	// server receives a reference it cannot resolve. That must leave a line in the log, but none
	// at the level of a warning or above. Request is used because Build insists on success.
	const FConstructHologramMessage Message = Ada.Gun->MakeMessage();
	const FLogLines Log;
	IKRDismantleInterface::Execute_Dismantle(Floor.SpawnTemporaryBuildable());
	Ada.Request<AKRBuildable>(Message);
	EXPECT_TRUE(Log.Contains(TEXT("Failed to find lightweight buildable")));
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
}

TEST_F(MachineHolograms, ExtractorsSnapOnlyToResourcesThatSuitThem)
{
	const struct
	{
		const TCHAR* Recipe;
		const TCHAR* Resource;
		const TCHAR* Reasons;
	} Cases[] = {
		{ AugerRecipe, TEXT("TinNode_Pure"), TEXT("") },
		{ AugerRecipe, TEXT("TinNode_Pure"), TEXT("NeedsResourceNode") },
		{ AugerRecipe, TEXT("LampOilSeep"), TEXT("NeedsResourceNode") },
		{ AugerRecipe, TEXT("Boulder_Tin"), TEXT("ResourceDeposit") },
		{ TEXT("Extraction/Recipe_Wellhead"), TEXT("LampOilSeep"), TEXT("") },
		{ TEXT("Generators/Recipe_SteamCap"), TEXT("TinNode_Normal"), TEXT("NeedsResourceNode") },
		{ TEXT("Generators/Recipe_SteamCap"), TEXT("Geyser"), TEXT("") },
		{ TEXT("Extraction/Recipe_PressureHead"), TEXT("GasCore"), TEXT("") },
	};
	for (const auto& Case : Cases)
	{
		AKRResourceNodeBase* const Resource = Node(Case.Resource);
		Gun->Hold(Case.Recipe);
		Gun->AimAt(Resource->GetActorLocation() + FVector(230, 0, 0));
		// The added dot marks the end of the text, so a reason has to match up to its last letter.
		// An empty expectation becomes a lone dot, which is always found, so for those rows the
		// check of CanConstruct decides.
		EXPECT_NE((ReasonsOf(Gun->GetHologram()) + TEXT(".")).Find(FString(Case.Reasons) + TEXT(".")), INDEX_NONE) << TCHAR_TO_UTF8(Case.Resource);
		ASSERT_EQ(Gun->GetHologram()->CanConstruct(), !*Case.Reasons) << TCHAR_TO_UTF8(*ReasonsOf(Gun->GetHologram()));
		if (!*Case.Reasons)
		{
			// The aim was 230 beside the centre, so a building that stands exactly on the resource
			// shows that the hologram snapped.
			EXPECT_TRUE(IsNear(Gun->GetHologram()->Construct(BuiltByChildren, FNetConstructionID())->GetActorLocation(), Resource->GetActorLocation()));
			EXPECT_TRUE(Resource->IsOccupied());
		}
	}
}

TEST_F(MachineHolograms, TheServerRefusesAResourceThatIsForgedOrWasTaken)
{
	const FVector Tin = Node(TEXT("TinNode_Pure"))->GetActorLocation();
	Hold(AugerRecipe);
	Ada.Gun->AimAt(Node(TEXT("LampOilSeep"))->GetActorLocation());
	// Three steps part the server's checks. Here place and resource agree but the form is wrong;
	// next the resource suits the auger but lies elsewhere; last an honest aim is accepted until
	// the node is occupied on the server.
	ForgeResource(TEXT("LampOilSeep"));
	EXPECT_EQ(Judge(), TEXT("NeedsResourceNode")) << "a resource of another form";
	ForgeResource(TEXT("TinNode_Pure"));
	EXPECT_EQ(Judge(), TEXT("NeedsResourceNode")) << "a resource that lies elsewhere";

	Ada.Gun->AimAt(Tin);
	EXPECT_EQ(Judge(), TEXT(""));
	Node(TEXT("TinNode_Pure"))->SetIsOccupied(true);
	EXPECT_EQ(Judge(), TEXT("ResourceNodeIsOccuped"));
}

TEST_F(MachineHolograms, AMinerIsReplacedWithItsNodeAndItsBeltThroughASave)
{
	const FVector Tin = Node(TEXT("Tinworks_PureTin"))->GetActorLocation();
	Hold(AugerRecipe);
	Ada.Gun->AimAt(Tin);
	AKRBuildable* const Old = Build();
	// Links a belt to the old miner's output, so that the replacement has a connection to take
	// over.
	SpawnBeltRun(Server, SlowBelt, GetOutput(Old)->GetComponentLocation(), { 1000 }, GetOutput(Old));

	Hold(TEXT("Extraction/Recipe_Wellhead"));
	EXPECT_NE(Judge(Old).Find(TEXT("InvalidPlacement")), INDEX_NONE) << "an extractor of another type";

	Hold(TEXT("Extraction/Recipe_TwinAuger"));
	AimAtPointOf(Old, Tin + FVector(0, 0, 300));
	// Releasing the button must not finish the placement; the press does.
	EXPECT_FALSE(Release());
	EXPECT_TRUE(Press());
	// The client names a different resource than the old miner's. The server must keep the node of
	// the miner that is replaced, which the check against the tin node shows after loading.
	ForgeResource(TEXT("Tinworks_Clay"));
	Build(Old);
	Advance(1.0);

	FTestWorld& Loaded = Restart(Server);
	// Restart returns another world, so the miner and its node are looked up again by place and
	// name. Pointers from before it belong to the old world.
	const AKRBuildableResourceExtractorBase* const New = FindBuildingAt<AKRBuildableResourceExtractorBase>(Loaded, Tin);
	AKRResourceNode* const LoadedNode = FindActor<AKRResourceNode>(Loaded, TEXT("Tinworks_PureTin"));
	EXPECT_EQ(New->GetClass(), LoadContentClass(TEXT("Extraction/Build_TwinAuger")));
	EXPECT_EQ(New->GetExtractableResource(), LoadedNode);
	EXPECT_TRUE(LoadedNode->IsOccupied());
	EXPECT_TRUE(GetOutput(New)->IsConnected());
}

TEST_F(MachineHolograms, APumpFloatsOnWaterThatIsDeepEnough)
{
	// A river that runs through the pond is no bottom.
	AKRRiver* const River = Server->SpawnActor<AKRRiver>();
	UBoxComponent* const Current = NewObject<UBoxComponent>(River);
	Current->SetBoxExtent(FVector(300, 300, 30));
	Current->SetCollisionProfileName(TEXT("OverlapAll"));
	// The box is 30 high either way around a centre 50 below the surface, so its top lies 20 down.
	// If the pump took it for the bottom, the pond would look 20 deep and be refused as too
	// shallow.
	Current->SetWorldLocation(MillPond - FVector(0, 0, 50));
	River->SetRootComponent(Current);
	Current->RegisterComponent();

	Hold(TEXT("Extraction/Recipe_WaterLift"));
	Ada.Gun->AimAt(Site);
	EXPECT_EQ(ReasonsOf(Held()), TEXT("NeedsResourceNode"));
	Ada.Gun->AimAt(MillPond + FVector(1500, 0, 0));
	EXPECT_EQ(ReasonsOf(Held()), TEXT("ResourceIsTooShallow"));
	// A request while the hologram is refused must build nothing. The count of one pump at the end
	// covers this request as well as the valid one.
	Ada.Gun->RequestBuild();

	// Aims 250 below the surface, yet the pump is expected at the surface itself.
	Ada.Gun->AimAt(MillPond - FVector(0, 0, 250));
	Ada.Gun->RequestBuild();
	Advance(0.5);
	const TArray<AKRBuildable*> Pumps = FindStanding(Server, TEXT("Extraction/Build_WaterLift"));
	ASSERT_EQ(Pumps.Num(), 1);
	const AKRBuildableResourceExtractorBase* const Pump = CastChecked<AKRBuildableResourceExtractorBase>(Pumps[0]);
	EXPECT_TRUE(IsNear(Pump->GetActorLocation(), MillPond));
	EXPECT_EQ(Cast<UObject>(Pump->GetExtractableResource()), FindActor<AActor>(Server, TEXT("MillPond")));
}

TEST_F(MachineHolograms, SplittersDroppedIntoFullBeltsLoseNoItem)
{
	constexpr int32 NumItems = 100;
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	FRandomStream Random(SeedOf(7));
	TArray<AKRBuildableStorage*> Sinks;

	// The offsets are those in the second of three belts: at its start, at its end, and anywhere.
	for (const float Offset : { 10.f, 990.f, Random.FRandRange(50.f, 950.f), Random.FRandRange(50.f, 950.f), Random.FRandRange(50.f, 950.f) })
	{
		const FVector Start = Site + FVector(0, -1000 * Sinks.Num(), 0);
		AKRBuildableStorage* const From = SpawnStorage(Server, Start, Clay, NumItems);
		const TArray<AKRBuildableConveyorBelt*> Belts = SpawnBeltRun(Server, FastBelt, Start + FVector(200, 0, 100), { 1000, 1000, 1000 }, GetOutput(From));
		// Lets the store fill the belts while their far end is still open. The sink is linked only
		// after the splitter stands, so the items are on the belts when the cut happens.
		Advance(8.0, 0.1f);

		Hold(SplitterRecipe);
		AimAlong(Belts[1], Offset);
		const AKRBuildable* const Splitter = Build();
		EXPECT_TRUE(IsNear(Splitter->GetActorLocation(), Start + FVector(1200 + Offset, 0, 100)));
		EXPECT_TRUE(GetInput(Splitter)->IsConnected() && GetOutput(Splitter)->IsConnected());
		// A splitter well inside the belt replaces it by two pieces, so the old actor goes. At 10
		// and 990 it stands at a joint instead and the belt survives. The second belt starts at
		// 1200, so an offset of 10 puts the splitter at 1210.
		EXPECT_EQ(Belts[1]->GetIsDismantled(), Offset > 50 && Offset < 950);

		Sinks.Add(SpawnStorage(Server, Start + FVector(3400, 0, 0)));
		LinkPorts(Belts[2]->GetConnection1(), GetInput(Sinks.Last()));
	}
	Advance(45.0, 0.1f);
	for (const AKRBuildableStorage* Sink : Sinks)
	{
		EXPECT_EQ(Sink->GetStorageInventory()->GetNumItems(Clay), NumItems);
	}
	EXPECT_TRUE(NetworksMatchConnections(Server));
}

TEST_F(MachineHolograms, ASorterHandsItsItemsOnWhereverItIsDroppedIntoABelt)
{
	constexpr const TCHAR* SorterRecipe = TEXT("Conveyors/Recipe_Sorter");
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	const auto Drop = [&](const TCHAR* Recipe, AKRBuildableConveyorBelt* Belt, double Offset)
	{
		Hold(Recipe);
		AimAlong(Belt, Offset);
		const FVector Preview = Held()->GetActorLocation();
		AKRBuildable* const Attachment = Build();
		if (AKRBuildableSplitterSmart* const Sorter = Cast<AKRBuildableSplitterSmart>(Attachment))
		{
			EXPECT_TRUE(IsNear(Sorter->GetActorLocation(), Preview));
			// The rule sends whatever arrives to output 0, the one that the test follows. Without
			// it the result would hang on the sorter's default rules.
			Sorter->AddSortRule(FSplitterSortRule(UKRWildCardDescriptor::StaticClass(), 0));
		}
		return Attachment;
	};

	// A sorter hands items only to conveyors. The first one here is dropped right in front of the store, and a splitter right behind each.
	TArray<AKRBuildableStorage*> Sinks;
	// The belt is 1000 long, so 980 leaves 20 before the store, while 500 is the ordinary case.
	// The splitter that follows is aimed 5 into the piece behind the sorter, which leaves next to
	// no room for the belt that must remain between them.
	for (const double Offset : { 980, 500 })
	{
		const FVector Start = Site + FVector(0, Sinks.Num() * 1000, 0);
		Sinks.Add(SpawnStorage(Server, Start + FVector(1400, 0, 0)));
		AKRBuildableConveyorBelt* const Belt = SpawnBeltRun(
			Server, FastBelt, Start + FVector(200, 0, 100), { 1000 }, GetOutput(SpawnStorage(Server, Start, Clay, 10)), GetInput(Sinks.Last()))[0];
		const AKRBuildable* const Sorter = Drop(SorterRecipe, Belt, Offset);
		Drop(SplitterRecipe, CastChecked<AKRBuildableConveyorBelt>(GetOutput(Sorter)->GetConnectedBuildable()), 5);
	}
	Advance(15);
	for (const AKRBuildableStorage* Sink : Sinks)
	{
		EXPECT_EQ(Sink->GetStorageInventory()->GetNumItems(Clay), 10);
	}

	// A splitter of an older save may have no belt between it and the store. It cannot become a sorter.
	AKRBuildable* const Splitter = Put(TEXT("Conveyors/Build_Splitter"), Site + FVector(0, 2000, 100));
	// Links the splitter straight to the store with no belt between. Since a sorter hands items
	// only to conveyors, replacing this splitter would stop the flow, and the server must refuse
	// it.
	LinkBuildings(Splitter, SpawnStorage(Server, Site + FVector(200, 2000, 0)));
	Hold(SorterRecipe);
	EXPECT_NE(Judge(Splitter).Find(TEXT("InvalidUpgradeConnections")), INDEX_NONE);
}

TEST_F(MachineHolograms, ABeltIsHitOnlyAsFarAsItReaches)
{
	SpawnBeltRun(Server, SlowBelt, Site + FVector(0, 0, 100), { 600 });
	// The belt covers 0 to 600. Tracing 10 inside and 10 outside both ends shows that its
	// collision is neither longer nor shorter than the belt.
	for (const auto& [X, bIsOnBelt] : { TPair<double, bool>(-10, false), { 10, true }, { 590, true }, { 610, false } })
	{
		const FVector Target = Site + FVector(X, 0, 100);
		EXPECT_EQ(FHologramHelpers::GetHitActor(TraceAim(Server, Target + FVector(0, 0, 300), Target))->IsA<AKRBuildableConveyorBelt>(), bIsOnBelt) << X;
	}
}

TEST_F(MachineHolograms, ABeltRemainsBehindEachSplitterAndIsWholeAgainWithoutThem)
{
	const AKRBuildable* const Sink = SpawnStorage(Server, Site + FVector(1200, 0, 0));
	SpawnBeltRun(Server, FastBelt, Site + FVector(0, 0, 100), { 510, 490 }, nullptr, GetInput(Sink)); // The first splitter stands near their joint.
	TArray<AKRBuildable*> Splitters;
	// All but the last crowd around 500, closer together than a splitter is long, so the later
	// ones must find room beside those already there. The last lies 10 before the store.
	for (const double Offset : { 500, 460, 540, 520, 990 })
	{
		Hold(SplitterRecipe);
		FHitResult Hit = HitOn(nullptr, Site + FVector(Offset, 0, 100), FVector::UpVector);
		for (AKRBuildableConveyorBelt* Belt : FindStanding<AKRBuildableConveyorBelt>(Ada.GetWorld()))
		{
			// Picks the client's belt whose two ends enclose the point. In a gap between pieces
			// none does, and the hit keeps its place but has no actor. AimAtPointOf would not do
			// here, because it asserts an actor.
			if (Belt->GetConnection0()->GetComponentLocation().X < Hit.Location.X && Belt->GetConnection1()->GetComponentLocation().X > Hit.Location.X)
			{
				Hit.HitObjectHandle = Belt;
			}
		}
		RunHologramFrame(*Held(), Hit, Ada.Gun->GetBuilderInventory());
		const FVector Shown = Held()->GetActorLocation();
		Splitters.Add(Build());
		// The server may find another place than the aim, but it has to be the one the client was
		// shown, to within 1.
		EXPECT_LT(FVector::Dist(Splitters.Last()->GetActorLocation(), Shown), 1.0) << Offset;
	}
	for (AKRBuildable* Splitter : Splitters)
	{
		EXPECT_TRUE(GetOutput(Splitter)->GetConnectedBuildable()->IsA<AKRBuildableConveyorBelt>());
	}
	// Each dismantling has to join the pieces on both sides. At the end the two original belts
	// have become one as well: 510 and 490 give 1000.
	for (AKRBuildable* Splitter : Splitters)
	{
		IKRDismantleInterface::Execute_Dismantle(Splitter);
	}
	const TArray<AKRBuildableConveyorBelt*> Belts = FindStanding<AKRBuildableConveyorBelt>(Server);
	ASSERT_EQ(Belts.Num(), 1);
	EXPECT_NEAR(Belts[0]->GetLength(), 1000, 1);
	EXPECT_TRUE(GetInput(Sink)->IsConnected());
}

TEST_F(MachineHolograms, AFasterBeltAlsoReplacesThePiecesThatAttachmentsHide)
{
	constexpr const TCHAR* FastBeltRecipe = TEXT("Conveyors/Recipe_BeltSteel");
	Unlock({ FastBeltRecipe });
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	const AKRBuildableStorage* const Sink = SpawnStorage(Server, Site + FVector(1400, 0, 0));
	AKRBuildable* Belt = SpawnBeltRun(
		Server, SlowBelt, Site + FVector(200, 0, 100), { 1000 }, GetOutput(SpawnStorage(Server, Site, Clay, 20)), GetInput(Sink))[0];

	// There is a short piece before the last store, one between two attachments, and one behind the first store.
	TArray<AKRBuildable*> Attachments;
	// The offsets go down because each round continues with the belt on the input side, which is
	// the piece that holds the next, smaller offset.
	for (const double Offset : { 980, 800, 70 })
	{
		Hold(Offset == 800 ? TEXT("Conveyors/Recipe_Merger") : SplitterRecipe);
		AimAtPointOf(Belt, Site + FVector(200 + Offset, 0, 100));
		Attachments.Add(Build());
		Belt = GetInput(Attachments.Last())->GetConnectedBuildable();
	}
	// Puts items on the pieces before they are replaced, so that the final count of 20 also shows
	// that the replacement carried them over.
	Advance(4);
	// The last attachment stands at 70, so its output leads to the long piece up to the merger at
	// 800. Only this piece is aimed at; the three short ones have to follow by themselves. One
	// belt and three cuts make the four pieces expected below.
	Belt = GetOutput(Attachments.Last())->GetConnectedBuildable();
	Hold(FastBeltRecipe);
	AimAtPointOf(Belt, Site + FVector(600, 0, 100));
	Build(Belt);
	const TArray<AKRBuildableConveyorBelt*> Belts = FindStanding<AKRBuildableConveyorBelt>(Server);
	EXPECT_EQ(Belts.Num(), 4);
	for (const AKRBuildableConveyorBelt* Each : Belts)
	{
		EXPECT_EQ(Each->GetClass(), LoadContentClass(FastBelt)) << Each->GetLength();
	}

	Advance(10);
	EXPECT_EQ(Sink->GetStorageInventory()->GetNumItems(Clay), 20);
	EXPECT_TRUE(NetworksMatchConnections(Server));
	for (AKRBuildable* Attachment : Attachments)
	{
		IKRDismantleInterface::Execute_Dismantle(Attachment);
	}
	EXPECT_EQ(FindStanding<AKRBuildableConveyorBelt>(Server).Num(), 1);
}

TEST_F(MachineHolograms, AFasterBeltAlsoReplacesAShortOneThatASplitterAndALiftHide)
{
	constexpr const TCHAR* FastBeltRecipe = TEXT("Conveyors/Recipe_BeltSteel");
	Unlock({ FastBeltRecipe });
	const TArray<AKRBuildableConveyorBelt*> Belts = SpawnBeltRun(Server, SlowBelt, Site + FVector(0, 0, 100), { 800, 295 });
	SpawnLift(Server, SlowLift, Site + FVector(1095, 0, 100), {}, Belts[1]->GetConnection1());
	Hold(SplitterRecipe);
	// Aims at 900 in all, as the second belt starts at 800. The cut leaves two pieces of that
	// belt, the rear one short and ending at the lift. With the first belt they make the three
	// fast belts expected.
	AimAlong(Belts[1], 100);
	Build();
	Hold(FastBeltRecipe);
	AimAlong(Belts[0], 400);
	Build(Belts[0]);
	EXPECT_EQ(FindStanding(Server, FastBelt).Num(), 3);
	Replicate();
	EXPECT_TRUE(NetworksMatchConnections(Server));
}

TEST_F(MachineHolograms, WhoBuildsAFasterBeltPaysForThePiecesThatSplittersHide)
{
	constexpr const TCHAR* FastBeltRecipe = TEXT("Conveyors/Recipe_BeltSteel");
	Unlock({ FastBeltRecipe });
	AKRBuildable* Belt = nullptr;
	for (AKRBuildable* const Each : SpawnBeltRun(Server, SlowBelt, Site + FVector(0, 0, 100), { 1120, 480 }))
	{
		Each->SetBuiltWithRecipe(LoadContentClass(TEXT("Conveyors/Recipe_BeltCanvas")));
		// Leaves Belt at the last belt of the run, since the offsets below start at the far end
		// and move towards the start, again along the input side.
		Belt = Each;
	}
	for (const double Offset : { 1560, 1330, 1130, 900, 700 }) // The first one stands at the end, and the third in the joint.
	{
		Ada.Restock();
		Hold(SplitterRecipe);
		AimAtPointOf(Belt, Site + FVector(Offset, 0, 100));
		Belt = GetInput(Build())->GetConnectedBuildable();
	}
	Ada.Restock();

	// Adds what the builder carries to what dismantling all belts would return. A fair replacement
	// only moves plates between the two, so the sum stays equal. A hidden piece that is replaced
	// but not charged for, or whose refund is lost, changes it.
	const auto CountPlates = [&]
	{
		TArray<AKRBuildable*> Belts(FindStanding<AKRBuildableConveyorBelt>(Server));
		const TArray<FInventoryStack> Refund = KRDismantleRefund::GetRefundOfGroup(Belts, false);
		EXPECT_EQ(Refund.Num(), 1);
		return Ada.Count() + Refund[0].NumItems;
	};
	const int32 NumPlates = CountPlates();
	Hold(FastBeltRecipe);
	AimAtPointOf(Belt, Site + FVector(300, 0, 100));
	// The price is read before the request, as the player sees it, and must already cover the
	// hidden pieces. It is compared with the refund of all the fast belts together.
	const int32 ShownPrice = Held()->GetCost(true)[0].Amount;
	Build(Belt);
	const TArray<AKRBuildable*> FastBelts(FindStanding(Server, FastBelt));
	// Two belts to begin with; the splitters at the end and in the joint add none, and the other
	// three add one each.
	EXPECT_EQ(FastBelts.Num(), 5);
	EXPECT_EQ(KRDismantleRefund::GetRefundOfGroup(FastBelts, false)[0].NumItems, ShownPrice);
	EXPECT_EQ(CountPlates(), NumPlates);
}

TEST_F(MachineHolograms, AHiddenPieceOfBeltKeepsItsPaintAndItsBlueprintWhenItIsReplaced)
{
	FFactoryCustomizationData Paint;
	Paint.SwatchDesc = LoadContentClass(TEXT("Customization/Swatch_Slot3"));
	const AKRBuildable* const Splitter = HideBelt(Paint);
	AKRBlueprintProxy* const Blueprint = Server->SpawnActor<AKRBlueprintProxy>();
	// The blueprint is set on the hidden piece alone, after the cuts, so it can only survive if
	// the replacement copies it from that piece and not from the belt that was aimed at.
	GetInput(Splitter)->GetConnectedBuildable()->SetBlueprintProxy(Blueprint);
	ReplaceBelt(GetOutput(Splitter), TEXT("Conveyors/Recipe_BeltSteel"));
	AKRBuildable* const Hidden = GetInput(Splitter)->GetConnectedBuildable();
	EXPECT_EQ(Hidden->GetClass(), LoadContentClass(FastBelt));
	EXPECT_EQ(Hidden->GetCustomizationData_Native().SwatchDesc, Paint.SwatchDesc);
	EXPECT_EQ(Hidden->GetBlueprintProxy(), Blueprint);
}

TEST_F(MachineHolograms, AHiddenPieceOfBeltIsNotReplacedByASlowerOne)
{
	const AKRBuildable* const Splitter = HideBelt();
	// The first replacement raises both pieces to the fast belt. The second puts a slower belt on
	// the open piece, and the hidden one must stay as it is.
	ReplaceBelt(GetOutput(Splitter), TEXT("Conveyors/Recipe_BeltSteel"));
	ReplaceBelt(GetOutput(Splitter), TEXT("Conveyors/Recipe_BeltRubber"));
	EXPECT_EQ(GetInput(Splitter)->GetConnectedBuildable()->GetClass(), LoadContentClass(FastBelt));
}

TEST_F(MachineHolograms, WhoBuildsForFreeIsGivenNothingForAHiddenPieceOfBelt)
{
	const AKRBuildable* const Splitter = HideBelt();
	CastChecked<AKRCharacterPlayer>(Ada.OnServer->GetOwner())->GetPlayerState<AKRPlayerState>()->SetNoBuildCost(true);
	// Counted after the splitters are built and building is free, so a change can only come from
	// the replacements. Paying back the old hidden piece would raise the count, although its
	// successor cost nothing.
	const int32 NumPlates = Ada.Count();
	for (const TCHAR* Recipe : { TEXT("Conveyors/Recipe_BeltRubber"), TEXT("Conveyors/Recipe_BeltSteel") })
	{
		ReplaceBelt(GetOutput(Splitter), Recipe);
		EXPECT_EQ(Ada.Count(), NumPlates);
	}
}

TEST_F(MachineHolograms, TheBeltGoesOnWhenOneOfTwoSplittersOfAnOlderSaveGoes)
{
	const AKRBuildable* const Upstream = SpawnBeltRun(Server, FastBelt, Site + FVector(0, 0, 100), { 300 })[0];
	AKRBuildable* const First = Put(TEXT("Conveyors/Build_Splitter"), Site + FVector(300, 0, 100));
	// Only 45 from the first splitter and linked to it directly, so there is no belt that could be
	// lengthened when the first one goes. The upstream belt has to be linked to the second
	// splitter instead.
	const AKRBuildable* const Second = Put(TEXT("Conveyors/Build_Splitter"), Site + FVector(345, 0, 100));
	LinkBuildings(Upstream, First);
	LinkBuildings(First, Second);
	IKRDismantleInterface::Execute_Dismantle(First);
	EXPECT_EQ(GetOutput(Upstream)->GetConnectedBuildable(), Second);
}

TEST_F(MachineHolograms, ASplitterThatIsPutBackServesTheBeltAndTheLiftAtItsSidesAgain)
{
	constexpr const TCHAR* LiftRecipe = TEXT("Conveyors/Recipe_LiftSteel");
	Unlock({ LiftRecipe });
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	AKRBuildableStorage* const Sink = SpawnStorage(Server, Site + FVector(0, 2000, 0));
	SpawnBeltRun(Server, FastBelt, Site + FVector(200, 0, 100), { 1000 }, GetOutput(SpawnStorage(Server, Site, Clay, 20)));
	const auto Drop = [this](double Offset)
	{
		Hold(SplitterRecipe);
		AimAlong(FindStanding<AKRBuildableConveyorBelt>(Server).Last(), Offset);
		return Build();
	};
	AKRBuildable* const Old = Drop(500);
	const UKRFactoryConnectionComponent* const Side = GetOutput(Old, 1);
	// The link to the store is passed in, as this belt of 500 does not reach it. What matters is
	// that the belt has one free end once the splitter goes.
	SpawnBelt(Server, LoadContentClass(FastBelt), Side->GetComponentLocation(), MakeStraightSpline(Side->GetForwardVector() * 500), GetOutput(Old, 1),
		GetInput(Sink));
	Hold(LiftRecipe);
	Ada.AimAtPort(GetOutput(Old, 2));
	Ada.Click();
	Ada.AimAtHeight(Held()->GetActorLocation(), 400);
	const AKRBuildableConveyorLift* const Lift = Build<AKRBuildableConveyorLift>();
	IKRDismantleInterface::Execute_Dismantle(Old);
	// The new splitter stands 25 from the old place, so its side ports miss the old ends by that
	// much and still have to connect. Items in the store and on the lift show that both sides are
	// served again.
	Drop(525); // A player can only aim by eye.
	Advance(10);
	EXPECT_GT(Sink->GetStorageInventory()->GetNumItems(Clay), 0);
	EXPECT_GT(Lift->GetItems().Num(), 0);
}

TEST_F(MachineHolograms, ASplitterSnapsToAFreeEndAndStacksOnAnother)
{
	AKRBuildableConveyorBelt* const Belt = SpawnBeltRun(Server, SlowBelt, Site + FVector(0, 0, 100), { 1000 })[0];
	Hold(SplitterRecipe);
	AimAlong(Belt, 990);
	// Keeps a second request for the same end, made while it was still free. Once the first
	// splitter has taken the end, the server must refuse it.
	const FConstructHologramMessage Second = Ada.Gun->MakeMessage();
	AKRBuildable* const Splitter = Build();
	EXPECT_EQ(Belt->GetConnection1()->GetConnection(), GetInput(Splitter));
	EXPECT_NE(Judge(Second).Find(TEXT("InvalidPlacement")), INDEX_NONE) << "The end has been taken.";

	Hold(SplitterRecipe);
	// The side of the centre that is hit decides the direction: 50 above and exactly 0 stack
	// upwards by 200, and 10 below stacks downwards.
	for (const auto& [Aim, Height] : { TPair<double, double>(50, 200), { 0, 200 }, { -10, -200 } })
	{
		AimAtPointOf(Splitter, Splitter->GetActorLocation() + FVector(100, 0, Aim));
		EXPECT_TRUE(IsNear(Held()->GetActorLocation(), Splitter->GetActorLocation() + FVector(0, 0, Height)));
	}
}

TEST_F(MachineHolograms, AMergerIsNotStackedIntoASplitter)
{
	const TCHAR* const MergerRecipe = TEXT("Conveyors/Recipe_Merger");
	Unlock({ MergerRecipe });
	AKRBuildable* const Lower = Put(TEXT("Conveyors/Build_Splitter"), Site + FVector(0, 0, 300));
	AKRBuildable* const Upper = Put(TEXT("Conveyors/Build_Splitter"), Site + FVector(0, 0, 500));
	Hold(MergerRecipe);
	// The two splitters are 200 apart, one stacking step. From the upper one, up leads to the free
	// place at 700 and down to the lower splitter at 300; from the lower one, up leads to the
	// upper splitter and down to the free place at 100. Client and server must agree in all four
	// cases.
	for (const auto& [Splitter, Aim, bHasRoom] :
		{ std::tuple(Upper, 50, true), std::tuple(Upper, -10, false), std::tuple(Lower, 50, false), std::tuple(Lower, -10, true) })
	{
		AimAtPointOf(Splitter, Splitter->GetActorLocation() + FVector(100, 0, Aim));
		EXPECT_EQ(Held()->CanConstruct(), bHasRoom) << Aim;
		EXPECT_NE(Judge().Contains(TEXT("EncroachingClearance")), bHasRoom) << Aim;
	}

	// An older save may have two in one place, and so may a blueprint.
	Put(TEXT("Conveyors/Build_Merger"), Upper->GetActorLocation());
	Hold(TEXT("Conveyors/Recipe_Sorter"));
	EXPECT_FALSE(Judge(Upper).Contains(TEXT("EncroachingClearance"))) << "when it replaces the splitter";
}

TEST_F(MachineHolograms, ASplitterNeverStandsUnjoinedInABelt)
{
	for (const double Height : { 100, 300 })
	{
		SpawnBeltRun(Server, SlowBelt, Site + FVector(0, 0, Height), { 1000 });
	}

	// The first splitter is aimed at the ground under the lower belt, the second at the first, and the third at the ground near the free end of another belt.
	SpawnBelt(Server, LoadContentClass(SlowBelt), Site + FVector(800, 100, 100), MakeStraightSpline(FVector(0, 500, 0)));
	// Aim and resulting place, relative to Site. In the second row the splitter stacks from 100 to
	// 300, where the upper belt runs, and has to join it. In the third it must stay in the lower
	// belt and not go to the free end, which lies 100 aside.
	for (const auto& [Aim, Place] : { TPair<FVector, FVector>(FVector(500, -20, 0), FVector(500, 0, 100)), { FVector(500, -100, 140), FVector(500, 0, 300) },
			 { FVector(800, 20, 0), FVector(800, 0, 100) } })
	{
		Hold(SplitterRecipe);
		Ada.Gun->AimAt(Site + Aim, Site + FVector(500, -500, 160));
		const AKRBuildable* const Splitter = Build();
		EXPECT_TRUE(IsNear(Splitter->GetActorLocation(), Site + Place));
		EXPECT_TRUE(GetInput(Splitter)->IsConnected() && GetOutput(Splitter)->IsConnected());
	}
}

TEST_F(MachineHolograms, ASplitterRefusesABendAndABeltThatHasGone)
{
	TArray<FSplinePointData> Bend = MakeStraightSpline(FVector(1000, 1000, 0));
	// The start tangent points along X while the belt ends at 1000, 1000, so the belt is curved
	// where the aim at 500 meets it.
	Bend[0] = FSplinePointData(FVector::ZeroVector, FVector(1500, 0, 0));
	AKRBuildableConveyorBelt* const Curved = SpawnBelt(Server, LoadContentClass(SlowBelt), Site + FVector(0, 2000, 100), Bend);
	AKRBuildableConveyorBelt* const Belt = SpawnBeltRun(Server, SlowBelt, Site + FVector(0, 0, 100), { 1000 })[0];
	Hold(SplitterRecipe);
	AimAlong(Curved, 500);
	EXPECT_EQ(ReasonsOf(Held()), TEXT("ConveyorAttachmentTooSharpTurn"));

	// Neither a lock nor a forged location takes the splitter off its belt.
	AimAlong(Belt, 500);
	Held()->LockHologramPosition(true);
	AimAlong(Curved, 500);
	Held()->SetActorLocation(Site - FVector(0, 2000, 0));
	// One message serves for all the verdicts that follow. It names the straight belt but carries
	// a location 2000 away, and the server must work out the place from the belt, at 500.
	const FConstructHologramMessage Message = Ada.Gun->MakeMessage();
	EXPECT_EQ(Judge(Message), TEXT(""));
	EXPECT_TRUE(IsNear(Gun->GetHologram()->GetActorLocation(), Site + FVector(500, 0, 100)));

	IKRDismantleInterface::Execute_Dismantle(Belt);
	EXPECT_EQ(Judge(Message), TEXT("InvalidPlacement")) << "while it dissolves";
	Advance(2.0);
	// The belt actor no longer exists by now, so the reference in the message leads nowhere. Other
	// reasons may come along, hence the search instead of an exact match.
	EXPECT_NE(Judge(Message).Find(TEXT("InvalidPlacement")), INDEX_NONE) << "after it has been destroyed";
}

TEST_F(MachineHolograms, ASplitterIsReplacedOnlyByAnAttachmentThatFitsItsBelts)
{
	AKRBuildable* const Old = Put(TEXT("Conveyors/Build_Splitter"), Site + FVector(0, 0, 100));
	SpawnBeltRun(Server, SlowBelt, Site + FVector(-1000, 0, 100), { 1000 }, nullptr, GetInput(Old));
	for (int32 Index = 0; Index < 3; ++Index)
	{
		const UKRFactoryConnectionComponent* const Port = GetOutput(Old, Index);
		SpawnBelt(Server, LoadContentClass(SlowBelt), Port->GetComponentLocation(), MakeStraightSpline(Port->GetForwardVector() * 500), GetOutput(Old, Index));
	}
	const auto AimAtOld = [&](bool bSnap)
	{
		// Without snapping to guide lines the same aim at the splitter's corner gives no
		// replacement; with it, it does. The two calls below use one hologram, so the target has
		// to appear with the setting alone.
		Held()->SetSnapToGuideLines(bSnap);
		Ada.Gun->AimAt(Old->GetActorLocation() + FVector(70, 70, 0));
	};

	Hold(TEXT("Conveyors/Recipe_Sorter"));
	AimAtOld(false);
	EXPECT_EQ(Held()->GetUpgradedActor(), nullptr);
	AimAtOld(true);
	EXPECT_NE(Held()->GetUpgradedActor(), nullptr);

	// With the old input moved out of their reach, the merger's side inputs find only outputs. Forged directions do not help.
	Hold(TEXT("Conveyors/Recipe_Merger"));
	// A component must be movable before it can be given a new location at run time.
	GetInput(Old)->SetMobility(EComponentMobility::Movable);
	GetInput(Old)->SetRelativeLocation(FVector(-50, 0, 0));
	for (UKRFactoryConnectionComponent* Port : TInlineComponentArray<UKRFactoryConnectionComponent*>(Held()))
	{
		// Changes the directions on the client's hologram only. The server has to judge by the
		// ports of its own merger and refuse all the same.
		Port->SetDirection(EFactoryConnectionDirection::FCD_OUTPUT);
	}
	EXPECT_NE(Judge(Old).Find(TEXT("InvalidUpgradeConnections")), INDEX_NONE);

	Hold(TEXT("Conveyors/Recipe_Sorter"));
	const AKRBuildable* const New = Build(Old);
	// The old splitter had a belt on its input and on three outputs, so a replacement that loses
	// one of them leaves an unconnected port here.
	for (const UKRFactoryConnectionComponent* Port : TInlineComponentArray<UKRFactoryConnectionComponent*>(New))
	{
		EXPECT_TRUE(Port->IsConnected());
	}
}

TEST_F(MachineHolograms, ALockedSplitterStillReplacesTheOneThatItWasAimedAt)
{
	AKRBuildable* const Old = Put(TEXT("Conveyors/Build_Splitter"), Site + FVector(0, 0, 100));
	Hold(TEXT("Conveyors/Recipe_Sorter"));
	// The last frame before the lock has snapping on, so the hologram is locked while the splitter
	// is its target. The later aim 2000 away must change neither its place nor that target.
	for (const bool bSnap : { false, true })
	{
		Held()->SetSnapToGuideLines(bSnap);
		Ada.Gun->AimAt(Old->GetActorLocation());
	}
	Held()->LockHologramPosition(true);
	Ada.Gun->AimAt(Site + FVector(0, 2000, 0));
	Ada.Gun->RequestBuild();
	Advance(1);

	const TArray<AKRBuildableConveyorAttachment*> Standing = FindStanding<AKRBuildableConveyorAttachment>(Server);
	// If the target were lost, the sorter would be built beside the old splitter or not at all.
	// One attachment of the held class rules out both.
	ASSERT_EQ(Standing.Num(), 1);
	EXPECT_EQ(Standing[0]->GetClass(), Held()->GetActorClass());
}

TEST_F(MachineHolograms, AContainerStacksFromTheUpperPartOfAnotherAndHasNoFeetThere)
{
	AKRBuildable* const Lower = Put(TEXT("Machines/Build_Corncrib"), Site, FRotator(0, 30, 0));
	Hold(TEXT("Machines/Recipe_Corncrib"));

	// The threshold lies at 195, and 80 lower once the hologram is stacked.
	for (const auto& [Height, bIsStacked] : { TPair<double, bool>(190, false), { 200, true }, { 120, true }, { 110, false }, { 120, false }, { 290, true } })
	{
		AimAtPointOf(Lower, Site + FVector(100, 0, Height));
		EXPECT_EQ(Held()->GetRotationStep() == 180, bIsStacked) << Height;
	}
	// While stacked, one notch turns by 180 degrees, so the upper container must face opposite to
	// the lower one, whose own yaw of 30 shows that the turn is relative to it.
	Held()->Scroll(1);
	AimAtPointOf(Lower, Site + FVector(100, 0, 290));

	const AKRBuildable* const Upper = Build();
	EXPECT_TRUE(IsNear(Upper->GetActorLocation(), Site + FVector(0, 0, 300)));
	EXPECT_TRUE(IsNear(Upper->GetActorForwardVector(), -Lower->GetActorForwardVector()));
	EXPECT_TRUE(Upper->FindComponentByClass<UKRFactoryLegsComponent>()->GetFeetOffsets().IsEmpty());
}

TEST_F(MachineHolograms, AWorldHasOnlyOneSpaceElevator)
{
	Gun->GetBuilderInventory()->AddStack(FInventoryStack(100, LoadContentClass(TEXT("Items/Desc_Clay"))), true);
	Hold(TEXT("Progression/Recipe_SkyHoist"));
	Ada.Gun->AimAt(Site);
	Build();
	// The same recipe stays in hand after the build. The new place is 3000 away, so the refusal
	// cannot come from an overlap.
	Ada.Gun->AimAt(Site + FVector(3000, 0, 0));
	EXPECT_EQ(Judge(), TEXT("UniqueBuilding"));
}

TEST_F(MachineHolograms, TheTradingPostIsBuiltOnceWithAllItsPartsAndTheHiddenOnesWithoutEffect)
{
	// At this level the storage and the first generator show.
	AKRTutorialIntroManager::Get(Server.Get())->SetTradingPostLevel(4);
	const auto Part = [this](const TCHAR* Name) { return Held()->FindChildHologramByName(Name); };
	Hold(TEXT("Tutorial/Recipe_Hub"));
	Ada.Gun->AimAt(Site);
	EXPECT_TRUE(FindComponent<UStaticMeshComponent>(Part(TEXT("Generator0")), TEXT("MainMesh"))->GetVisibleFlag());
	EXPECT_FALSE(FindComponent<UStaticMeshComponent>(Part(TEXT("Generator1")), TEXT("MainMesh"))->GetVisibleFlag());

	// The client has no ore, so this request only tells the server the recipes of the parts.
	Ada.Gun->RequestBuild();
	Replicate();
	Gun->GetBuilderInventory()->AddStack(FInventoryStack(20, LoadContentClass(TEXT("Items/Desc_TinOre"))));

	Part(TEXT("HubTerminal"))->SetDisabled(true);
	EXPECT_EQ(Judge(), TEXT("InvalidPlacement")) << "A part is missing.";
	Part(TEXT("HubTerminal"))->SetDisabled(false);
	// Moves one part far off on the client only. The part must still be built at its own place
	// beside the hub, so the server cannot take the location from the message.
	Part(TEXT("Storage"))->SetActorLocation(Site + FVector(0, 9000, 0));

	const AKRBuildableTradingPost* const Hub = Build<AKRBuildableTradingPost>();
	// The assertion must hold before element 1 is read. The second generator is built although it
	// does not show at this level, and after a tick it has to be hidden and play no build effect.
	ASSERT_EQ(Hub->mGenerators.Num(), 2);
	EXPECT_TRUE(IsNear(Hub->mGenerators[1]->GetActorLocation(), Site + FVector(-450, 0, 20)));
	EXPECT_TRUE(IsNear(Hub->mStorage->GetActorLocation(), Site + FVector(-450, 450, 20)));
	EXPECT_EQ(Hub->mHubTerminal->mTradingPost, Hub);
	EXPECT_EQ(Hub->mWorkBench->GetClass(), LoadContentClass(TEXT("Tutorial/Build_HubBench")));
	Tick();
	EXPECT_TRUE(Hub->mGenerators[1]->IsHidden());
	EXPECT_FALSE(Hub->mGenerators[1]->IsPlayingBuildEffect());

	Ada.Gun->AimAt(Site + FVector(0, -4000, 0));
	EXPECT_EQ(Judge(), TEXT("UniqueBuilding"));
}

TEST_F(MachineHolograms, ContentCanHangTheBuildingsLegsOnTheTradingPostsMainMesh)
{
	// The sample trading post has no legs, so the hologram borrows the class of a building that has.
	AKRTradingPostHologram* const Hub = Hold<AKRTradingPostHologram>(TEXT("Tutorial/Recipe_Hub"));
	// The class has to be changed before the main mesh is configured, because that call decides
	// from it whether to create legs.
	SetValue<UClass*>(Hub, TEXT("mBuildClass"), LoadMachineClass(TEXT("Build_Corncrib")));
	UStaticMeshComponent* const Mesh = FindComponent<UStaticMeshComponent>(Hub, TEXT("MainMesh"));
	Hub->ConfigureMainMeshComponent(Mesh);

	const UKRFactoryLegsComponent* const Legs = Hub->FindComponentByClass<UKRFactoryLegsComponent>();
	ASSERT_NE(Legs, nullptr);
	EXPECT_EQ(Legs->GetAttachParent(), Mesh);
}

TEST_F(MachineHolograms, EveryMachineOfTheSampleGameCanBePlacedOnOpenGround)
{
	FVector Place = Site;
	for (const TCHAR* Recipe : { TEXT("Generators/Recipe_PeatStove"), TEXT("Generators/Recipe_LigniteFurnace"), TEXT("Generators/Recipe_OilBoiler"),
			 TEXT("Generators/Recipe_GlowPile"), TEXT("Generators/Recipe_WindWheel"), TEXT("Power/Recipe_CellBank"), TEXT("Power/Recipe_Resonator"),
			 TEXT("Power/Recipe_LampDesk"), TEXT("Power/Recipe_YardLamp"), TEXT("Power/Recipe_KnifeSwitch"), TEXT("Power/Recipe_Pylon"),
			 TEXT("Progression/Recipe_Grinder"), TEXT("Progression/Recipe_Kiosk"), TEXT("Inventory/Recipe_HandBench"), TEXT("Inventory/Recipe_Uplink"),
			 TEXT("Buildables/Recipe_Depot"), TEXT("Machines/Recipe_Granary"), TEXT("Conveyors/Recipe_Merger"), TEXT("Creative/Recipe_ItemSink"),
			 TEXT("Creative/Recipe_ItemSpawner"), TEXT("Creative/Recipe_FluidSink"), TEXT("Creative/Recipe_FluidSpawner") })
	{
		// Gives each machine its own ground, 1000 from the last, as those already built remain
		// standing.
		Place.X += 1000;
		ASSERT_TRUE(AKRHologram::CanSpawnHologramFromRecipe(LoadContentClass(Recipe))) << TCHAR_TO_UTF8(Recipe);
		Gun->Hold(Recipe);
		Gun->AimAt(Place);
		// The test hands out no ingredients, so a missing price is the one reason it tolerates.
		// Construct is then called directly, without a request that would have to be paid for.
		EXPECT_EQ(ReasonsOf(Gun->GetHologram()).Replace(TEXT("Unaffordable"), TEXT("")), TEXT("")) << TCHAR_TO_UTF8(Recipe);
		EXPECT_NE(Gun->GetHologram()->Construct(BuiltByChildren, FNetConstructionID()), nullptr);
	}
}
