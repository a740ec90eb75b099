/*
 * Follows signals through their life: being built, shown to clients, removed, saved and loaded.
 * Most tests draw a short railroad, change it, let a tick rebuild the blocks, and compare signals
 * or a picture of the blocks. After a restart the old actors are gone, so the drawing has to be
 * looked up again in the loaded world. The last test checks the block colours painted on tracks
 * near a player.
 */
#include "Buildings.h"
#include "Components/SplineMeshComponent.h"
#include "Engine/GameInstance.h"
#include "Engine/LocalPlayer.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "NetworkAudit.h"
#include "RailroadDrawing.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "SetValue.h"

namespace
{
	using enum ERailroadBlockValidation;

	struct FSignalLife : FBuildingFixture
	{
		static FString Draw(const FRailroadDrawing& Drawing) { return FString::Join(Drawing.DrawBlocks(), TEXT("\n")); }
	};

	TEST_F(FSignalLife, ClientsSeeWhatASignalShowsAndWhichWaysItGuards)
	{
		FTestWorld& Server = Open();
		const FRailroadDrawing Drawing(Server, { "+->-:-+" });
		FTestWorld& Client = OpenClient(Server, "?Name=Ada");
		// The client has its own copy of each signal, so it is found by the place where the
		// server's signal stands.
		const auto* const OneWay = FindBuildingAt<AKRBuildableRailroadSignal>(Client, Drawing.GetSignal(0, 2)->GetActorLocation());
		const auto* const TwoWay = FindBuildingAt<AKRBuildableRailroadSignal>(Client, Drawing.GetSignal(0, 4)->GetActorLocation());
		ASSERT_TRUE(OneWay && TwoWay);
		EXPECT_EQ(OneWay->GetVisualState(), 32);
		EXPECT_EQ(TwoWay->GetVisualState(), 30);

		// This joint held the only exit of the block behind the first signal. Without it, that
		// signal has to change to stop, and the client has to hear of it.
		Drawing.GetSignal(0, 4)->Destroy();
		Advance(1.0);
		EXPECT_EQ(OneWay->GetVisualState(), 111);
		EXPECT_EQ(OneWay->GetBlockValidation(), RBV_NoExitSignals);
		EXPECT_EQ(OneWay->GetAspect(), ERailroadSignalAspect::RSA_Stop);
	}

	TEST_F(FSignalLife, ASignalThatMaterialisesShowsItsStateOnEveryMachineWhenItIsThere)
	{
		FTestWorld& Server = Open();
		FTestWorld& Client = OpenClient(Server, "?Name=Ada");
		const FVector Player = Client.GetPlayer()->GetPawn()->GetActorLocation();
		const FRailroadDrawing Drawing(Server, { "+-+-<-+" }, Player);
		PlaceSignal(Drawing.FindEnd(0, 2, true));
		UKRRailroadTrackConnectionComponent* const End = Drawing.FindEnd(0, 4, true);
		// The signal is set up by hand here, because it needs a recipe and build effects to
		// materialise instead of standing there at once.
		SpawnBuilding<AKRBuildableRailroadSignal>(Server, TEXT("Railroad/Build_GuardLamp"), End->GetComponentLocation() + FVector(0, 400, 0),
			[&](AKRBuildableRailroadSignal& New)
			{
				New.AddGuardedConnection(End);
				New.SetBuiltWithRecipe(LoadContentClass(TEXT("Railroad/Recipe_GuardLamp")));
				New.PlayBuildEffects(AKRBuildableSubsystem::Get(Server.Get()));
			});
		Tick();
		const AKRBuildableRailroadSignal* const Signal = End->GetFacingSignal();
		// While it materialises it shows nothing yet, but its aspect is already worked out.
		EXPECT_EQ(Signal->GetVisualState(), 0);
		EXPECT_EQ(Signal->GetAspect(), ERailroadSignalAspect::RSA_Clear);
		Advance(6.0);
		const auto* const Seen = FindBuildingAt<AKRBuildableRailroadSignal>(Client, Signal->GetActorLocation());
		EXPECT_EQ(Signal->GetVisualState(), 30);
		EXPECT_EQ(Seen->GetVisualState(), 30);
		// The visual state also has to arrive in the instance data of the client's mesh, not only
		// in the actor.
		EXPECT_EQ(Seen->FindComponentByClass<UKRColoredInstanceMeshProxy>()->GetInstanceCustomData()[12], 30.f);
	}

	TEST_F(FSignalLife, SignalsComeAndGoWhileTheRailroadIsInUse)
	{
		FTestWorld& World = Open();
		FRailroadDrawing Drawing(World, { "+-+->-:-+" });
		Tick();
		ASSERT_EQ(Draw(Drawing), "+.+.CaCb+");

		AKRBuildableRailroadSignal* const New = PlaceSignal(Drawing.FindEnd(0, 2, true));
		Tick();
		// The new signal gives the track at column 3 a block of its own. The block at column 7 is
		// still b, and the letters need not follow the order of the tracks.
		EXPECT_EQ(Draw(Drawing), "+.CaCcCb+") << "The last block keeps its colour.";

		UKRRailroadTrackConnectionComponent* const Guarded = Drawing.FindEnd(0, 4, true);
		UKRRailroadTrackConnectionComponent* const Observed = Drawing.FindEnd(0, 4, false);
		Guarded->GetFacingSignal()->Destroy();
		// Checked before the tick: both sides of the joint forget the signal as soon as it is
		// destroyed.
		EXPECT_FALSE(Guarded->GetFacingSignal() || Observed->GetTrailingSignal());
		Tick();
		EXPECT_EQ(Draw(Drawing), "+.Ca+aCb+");

		// With the tracks in front of it and behind it, a signal loses its block.
		Drawing.GetTrack(0, 1)->Destroy();
		// The signal at joint 2 stood between these two tracks and now has neither a track to
		// guard nor one to observe.
		Drawing.GetTrack(0, 3)->Destroy();
		Tick();
		EXPECT_EQ(New->GetAspect(), ERailroadSignalAspect::RSA_Stop);
		EXPECT_EQ(New->GetBlockValidation(), RBV_Unvalidated);
	}

	TEST_F(FSignalLife, ASignalForgetsADismantledTrackAtOnceAndIsSavedWithoutIt)
	{
		// Column 1 is the track in front of the signal, column 3 one of the two that branch off
		// behind it. So each side of the signal loses a track once.
		for (const int32 Column : { 1, 3 })
		{
			FTestWorld& World = Open();
			const FRailroadDrawing Drawing(World, { "+->-:-+", "   \\   ", "    +-+" });
			Tick();
			IKRDismantleInterface::Execute_Dismantle(Drawing.GetTrack(0, Column));
			EXPECT_TRUE(NetworksMatchConnections(World.Get())) << Column;
			// Opened before the restart, so that it covers the messages of both saving and
			// loading.
			const FLogLines Log;
			FTestWorld& Loaded = Restart(World);
			EXPECT_FALSE(Log.Contains(TEXT("nullpointers"))) << Column;
			Tick();
			EXPECT_TRUE(NetworksMatchConnections(Loaded.Get())) << Column;
			CloseWorld(Loaded);
		}
	}

	TEST_F(FSignalLife, ASignalInTheMiddleOfATrackDividesItsBlockAtOnce)
	{
		FTestWorld& World = Open();
		FRailroadDrawing Drawing(World, { "+->-:-+" });
		Tick();
		const TArray<AKRBuildableRailroadTrack*> Halves = AKRBuildableRailroadTrack::Split(Drawing.GetTrack(0, 3), 3000.f, true);
		ASSERT_EQ(Halves.Num(), 2);
		// Connection 1 of the first half is the new joint. The signal there is the exit for the
		// one at column 2, and has the signals at column 4 as its own exit.
		const AKRBuildableRailroadSignal* const New = PlaceSignal(Halves[0]->GetConnection(1));
		Tick();
		EXPECT_EQ(Drawing.GetSignal(0, 2)->GetAspect(), ERailroadSignalAspect::RSA_Clear);
		EXPECT_EQ(New->GetAspect(), ERailroadSignalAspect::RSA_Clear);
		EXPECT_NE(Halves[0]->GetSignalBlock(), Halves[1]->GetSignalBlock());
	}

	TEST_F(FSignalLife, SignalsShowTheSameAfterALoad)
	{
		FTestWorld& World = Open();
		const FRailroadDrawing Drawing(World, { " +->-+-+", "(   \\   )", " +-<-:-+" });
		Tick();
		// Kept as text, because the world it was drawn from does not survive the restart.
		const FString Drawn = Draw(Drawing);
		FTestWorld& Loaded = Restart(World);
		Advance(0.5);
		EXPECT_EQ(Draw(Drawing.FindIn(Loaded)), Drawn);
	}

	TEST_F(FSignalLife, ASignalAtAGapGuardsTheTrackThatClosesItAfterALoad)
	{
		FTestWorld& World = Open();
		const FRailroadDrawing Drawing(World, { "+->-:-+" });
		// The signal keeps only the track behind it, and is saved in that state.
		Drawing.GetTrack(0, 1)->Destroy();
		FTestWorld& Loaded = Restart(World);
		Tick();
		// The old drawing is used here only for its coordinates, which hold in the loaded world
		// too.
		LayTrack(Loaded, Drawing.GetLocation(0, 0), Drawing.GetLocation(0, 2));
		Tick();
		const AKRBuildableRailroadSignal* const Signal = Drawing.FindIn(Loaded).GetSignal(0, 2);
		ASSERT_TRUE(Signal);
		EXPECT_EQ(Signal->GetAspect(), ERailroadSignalAspect::RSA_Clear);
	}

	TEST_F(FSignalLife, ASignalOfAnOldSaveFindsItsWholeJointThroughItsOnlyConnection)
	{
		FTestWorld& World = Open();
		const FRailroadDrawing Drawing(World, { "+->-:-+" });
		AKRBuildableRailroadSignal* const Signal = Drawing.GetSignal(0, 2);
		using FConnections = TArray<TObjectPtr<UKRRailroadTrackConnectionComponent>>;
		// Imitates the old format: a single connection is set and both lists are empty. Loading
		// has to find the rest of the joint from that one connection, or the signal would lead
		// into no block.
		SetValue(Signal, TEXT("mOwningConnection"), TObjectPtr<UKRRailroadTrackConnectionComponent>(Drawing.FindEnd(0, 2, true)));
		SetValue(Signal, TEXT("mGuardedConnections"), FConnections());
		SetValue(Signal, TEXT("mObservedConnections"), FConnections());
		FTestWorld& Loaded = Restart(World);
		Tick();
		EXPECT_EQ(Draw(Drawing.FindIn(Loaded)), "+.CaCb+");
	}

	TEST_F(FSignalLife, TracksNearThePlayerShowTheColoursOfTheirBlocks)
	{
		FTestWorld& World = Open(FString(), { NM_Standalone });
		FString Error;
		// The last argument makes the game create a player controller as well, which the console
		// commands below need.
		APlayerController* const Player = World.GetGameInstance()->CreateLocalPlayer(0, Error, true)->PlayerController;
		// The line begins at the player's pawn, so column 3 is near it and column 15, the last
		// track, is far away.
		const FRailroadDrawing Drawing(World, { "+-+-:-+-+-+-+-+-+" }, Player->GetPawn()->GetActorLocation());
		AKRRailroadSubsystem* const Railroad = AKRRailroadSubsystem::Get(World.Get());
		Tick();
		Player->ConsoleCommand(TEXT("ToggleRailroadBlockVisualization 1"));
		Tick();
		const auto* const Far = Drawing.GetTrack(0, 15);
		const auto* const Near = Drawing.GetTrack(0, 3);
		EXPECT_TRUE(Near->IsBlockVisualizationShown());
		EXPECT_FALSE(Far->IsBlockVisualizationShown());
		TInlineComponentArray<USplineMeshComponent*> Segments(Near);
		ASSERT_EQ(Segments.Num(), 5);
		const FLinearColor Color = Railroad->GetBlockVisualizationColor(Near->GetSignalBlockID());
		// The colour is stored in the custom data of each mesh segment, with red at index 0 and
		// blue at index 2. Checking the first and the last segment shows that it reaches both ends
		// of the track.
		EXPECT_EQ(Segments[0]->GetCustomPrimitiveDataFloat(0), Color.R);
		EXPECT_EQ(Segments[4]->GetCustomPrimitiveDataFloat(2), Color.B);

		// A requester keeps the colours when the command switches them off, until it is gone.
		AActor* const Requester = World->SpawnActor<AActor>();
		Railroad->EnableBlockVisualization(Requester);
		Player->ConsoleCommand(TEXT("ToggleRailroadBlockVisualization 0"));
		Tick();
		EXPECT_TRUE(Near->IsBlockVisualizationShown());
		// The requester never withdraws its request, so the railroad itself has to notice that it
		// is gone.
		Requester->Destroy();
		Tick();
		EXPECT_FALSE(Near->IsBlockVisualizationShown());
	}
}
