/*
 * Opens maps and checks how their worlds start, stream, travel and end. The recorders and the
 * lambdas of FWorldListener write to the same FRecord::Events, and ExpectOrder then checks that
 * chosen events follow each other in that list. As an event that occurs twice counts as a failure,
 * the list has to be cleared at the right moment, through Reset or a new listener, before the part
 * under test. Other tests look at the actors that are present, at weak pointers to worlds or at
 * lines in the log.
 */
#include "Recorders.h"

#include "Engine/GameInstance.h"
#include "Engine/LevelStreaming.h"
#include "FindActor.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerStart.h"
#include "Misc/FileHelper.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "UObject/Package.h"
#include "WorldFixture.h"
#include "WorldPartition/WorldPartition.h"
#include "WorldPartition/WorldPartitionRuntimeCell.h"
#include "WorldPartition/WorldPartitionRuntimeSpatialHash.h"
#include "WorldPartition/WorldPartitionStreamingSource.h"

namespace
{
	// A server without a player of its own, so that players are there only when a test lets them
	// join.
	const FTestWorld::FOptions PlainGame{ NM_DedicatedServer, UGameInstance::StaticClass() };

	ARecorder* FindRecorder(UWorld* World, const TCHAR* Name) { return FindActor<ARecorder>(World, Name); }

	/** Follows what the worlds announce. */
	struct FWorldListener
	{
		// Kept because the delegates are static and shared by all worlds: each lambda has to be
		// taken off again by its handle.
		FDelegateHandle Initialised, Added, Removed;

		FWorldListener()
		{
			// Clearing the list here makes the place of the listener matter: create it before
			// OpenWorld to follow the start, or after it to leave the start out.
			FRecord::Events.Reset();
			Initialised = FWorldDelegates::OnWorldInitializedActors.AddLambda(
				[](const FWorldDelegates::FActorsInitializedParams&) { FRecord::Events.Add(TEXT("actors initialised")); });
			Added = FWorldDelegates::LevelAddedToWorldPreBeginPlay.AddLambda(
				[](ULevel* Level, UWorld*) { FRecord::Events.Add(TEXT("level added: ") + Level->GetOuter()->GetName()); });
			Removed = FWorldDelegates::PreLevelRemovedFromWorld.AddLambda(
				[](ULevel* Level, UWorld*) { FRecord::Events.Add(TEXT("level removed: ") + Level->GetOuter()->GetName()); });
		}

		// Otherwise the lambdas would go on writing lines for the worlds of later tests.
		~FWorldListener()
		{
			FWorldDelegates::OnWorldInitializedActors.Remove(Initialised);
			FWorldDelegates::LevelAddedToWorldPreBeginPlay.Remove(Added);
			FWorldDelegates::PreLevelRemovedFromWorld.Remove(Removed);
		}
	};

	// Other events may lie in between, as just the relative order is checked. A missing event has
	// the index -1, which is not greater than any Last, so it fails even as the first one. Last
	// stays at the maximum, so one stray does not spoil the rest: of the indices 2, 5, -1, 7 just
	// the third fails.
	void ExpectOrder(std::initializer_list<const TCHAR*> Events)
	{
		int32 Last = -1;
		for (const TCHAR* Event : Events)
		{
			const int32 Index = FRecord::Find(Event);
			EXPECT_GT(Index, Last) << testing::PrintToString(FString(Event)) << " does not come in its turn";
			Last = FMath::Max(Last, Index);
		}
	}

	class WorldStart : public FWorldFixture
	{};

	TEST_F(WorldStart, GoesInTheOrderThatGamesRelyOn)
	{
		// Must come before OpenWorld, because the loading of the actors is already part of what is
		// checked.
		FWorldListener Listener;
		FTestWorld& World = OpenWorld(TEXT("/Tests/Maps/Order"), PlainGame);
		ASSERT_TRUE(World.GetError().IsEmpty()) << testing::PrintToString(World.GetError());

		// The whole.
		ExpectOrder({ TEXT("InitGame"), TEXT("WorldSettings pre-initialised"), TEXT("InitGameState"), TEXT("save restored"), TEXT("actors initialised"),
			TEXT("Placed begins play") });

		// In the level: it has its values, also the saved ones, before it is initialised.
		ExpectOrder({ TEXT("Placed loaded"), TEXT("InitGame"), TEXT("save restored"), TEXT("Placed component initialised"), TEXT("Placed initialised"),
			TEXT("actors initialised"), TEXT("Placed component begins play"), TEXT("Placed begins play") });
		// An actor that was loaded with its map is not constructed again, unlike Restored below,
		// which is spawned at run time.
		EXPECT_EQ(FRecord::Find(TEXT("Placed constructed")), -1);
		// The game mode wrote the 8 in InitGameState, which is before any actor begins play.
		EXPECT_EQ(FindRecorder(World, TEXT("Placed"))->ValueAtBeginPlay, 8);

		// In a level that is always loaded: the same.
		ExpectOrder({ TEXT("PlacedBeside loaded"), TEXT("level added: OrderAlways"), TEXT("InitGame"), TEXT("save restored"), TEXT("PlacedBeside initialised"),
			TEXT("actors initialised"), TEXT("PlacedBeside begins play") });

		// Restored at run time: initialised within its spawn, then it gets its values.
		ExpectOrder({ TEXT("InitGameState"), TEXT("Restored created"), TEXT("Restored constructed"), TEXT("Restored pre-initialised"),
			TEXT("Restored component initialised"), TEXT("Restored initialised"), TEXT("save restored"), TEXT("actors initialised"),
			TEXT("PlacedBeside begins play"), TEXT("Restored begins play") });
		// The 7 was assigned after the spawn had initialised the actor, but still before play
		// began.
		EXPECT_EQ(FindRecorder(World, TEXT("Restored"))->ValueAtBeginPlay, 7);

		// Made by the world settings, before there is a game state; and by the game state.
		ExpectOrder({ TEXT("InitGame"), TEXT("WorldSettings pre-initialised"), TEXT("EarlySubsystem initialised"), TEXT("InitGameState"),
			TEXT("LateSubsystem initialised"), TEXT("actors initialised"), TEXT("Placed begins play"), TEXT("EarlySubsystem begins play"),
			TEXT("LateSubsystem begins play") });
	}

	TEST_F(WorldStart, InitialisesWhatPreInitialisationSpawnsOnce)
	{
		FTestWorld& World = OpenWorld(TEXT("/Tests/Maps/Empty"), PlainGame);
		// Drops the events of the opening. The world plays from here on, so a finished spawn goes
		// all the way to BeginPlay.
		FRecord::Events.Reset();
		FActorSpawnParameters Params;
		Params.Name = TEXT("Outer");
		// Leaves the spawn open so that the hook can be set before PreInitializeComponents runs.
		Params.bDeferConstruction = true;
		ARecorder* Outer = World->SpawnActor<ARecorder>(Params);
		// Inner is spawned while Outer is between two steps of its own initialisation. Inner has
		// no hook, so this goes just one level deep.
		Outer->InPreInitialize = [&World]
		{
			FActorSpawnParameters Inner;
			Inner.Name = TEXT("Inner");
			World->SpawnActor<ARecorder>(Inner);
		};
		Outer->FinishSpawning(FTransform::Identity);
		// Inner runs through its whole start inside that of Outer. ExpectOrder also fails on
		// repeated events, which shows that neither was initialised twice.
		ExpectOrder(
			{ TEXT("Outer pre-initialised"), TEXT("Inner initialised"), TEXT("Inner begins play"), TEXT("Outer initialised"), TEXT("Outer begins play") });
	}

	TEST_F(WorldStart, BringsLevelsInAndTakesThemOut)
	{
		FTestWorld& World = OpenWorld(TEXT("/Tests/Maps/Order"), PlainGame);
		// Created after the world is open, so that the events of the start are cleared and just
		// those of the streamed level are recorded.
		FWorldListener Listener;
		ULevelStreaming* Streaming = World->GetLevelStreamingForPackageName(TEXT("/Tests/Maps/OrderLater"));
		ASSERT_TRUE(Streaming);
		EXPECT_FALSE(Streaming->HasLoadedLevel());

		// Two wishes with separate effects: loading reads the level, and visibility adds it to the
		// world, where its actors are initialised and play. The blocking call carries both out
		// without ticking frames.
		Streaming->SetShouldBeLoaded(true);
		Streaming->SetShouldBeVisible(true);
		World->BlockTillLevelStreamingCompleted();
		ExpectOrder({ TEXT("PlacedLater loaded"), TEXT("PlacedLater initialised"), TEXT("level added: OrderLater"), TEXT("PlacedLater begins play") });
		ARecorder* Placed = FindRecorder(World, TEXT("PlacedLater"));
		ASSERT_TRUE(Placed);
		EXPECT_EQ(Placed->Value, 5);
		EXPECT_EQ(Placed->GetActorLocation(), FVector(1010, 0, 0));
		// The actor belongs to the package of its own level, not to that of the map which streams
		// it in.
		EXPECT_TRUE(Placed->GetPathName() == TEXT("/Tests/Maps/OrderLater.OrderLater:PersistentLevel.PlacedLater"));

		// The level is taken out of the world before it is unloaded, so its actors still get their
		// EndPlay.
		Streaming->SetShouldBeVisible(false);
		Streaming->SetShouldBeLoaded(false);
		World->BlockTillLevelStreamingCompleted();
		ExpectOrder({ TEXT("level removed: OrderLater"), TEXT("PlacedLater ends play: 3") }); // RemovedFromWorld
		EXPECT_FALSE(IsValid(Placed));
		EXPECT_FALSE(FindRecorder(World, TEXT("PlacedLater")));

		Streaming->SetShouldBeLoaded(true);
		Streaming->SetShouldBeVisible(true);
		World->BlockTillLevelStreamingCompleted();
		// Looks for the actor and not for the events, since those of the second loading are now in
		// the list twice and FRecord::Find would object.
		EXPECT_TRUE(FindRecorder(World, TEXT("PlacedLater")));
	}

	TEST_F(WorldStart, GivesTheSameNamesEachTimeAMapIsOpened)
	{
		// A closed world has to release its package name. If it did not, the next round would have
		// to open the map under another one.
		for (int32 Round = 0; Round < 3; ++Round)
		{
			FTestWorld& World = OpenWorld(TEXT("/Tests/Maps/Order"), PlainGame);
			EXPECT_TRUE(FindRecorder(World, TEXT("Placed"))->GetPathName() == TEXT("/Tests/Maps/Order.Order:PersistentLevel.Placed"));
			EXPECT_TRUE(FindRecorder(World, TEXT("PlacedBeside"))->GetPathName() == TEXT("/Tests/Maps/OrderAlways.OrderAlways:PersistentLevel.PlacedBeside"));
			CloseWorld(World);
		}
	}

	TEST_F(WorldStart, StreamsCellsAroundThePlayers)
	{
		FTestWorld& World = OpenWorld(TEXT("/Tests/Maps/Partition"), PlainGame);
		ASSERT_TRUE(World->IsPartitionedWorld());
		// Counts the starts that are in the world at the moment of each call, which tells how many
		// cells have come and gone.
		const auto CountStarts = [&World]
		{
			int32 Count = 0;
			for (TActorIterator<APlayerStart> It(World); It; ++It)
			{
				++Count;
			}
			return Count;
		};
		EXPECT_EQ(CountStarts(), 1); // nobody is there to see the others

		TArray<FString> ActivatedAtEvent;
		// Listeners may ask for the cell as soon as its level is announced. By then the cell must
		// already report itself as activated and lead back to the same level. Levels that are not
		// cells return null and are passed over.
		const FDelegateHandle Handle = FWorldDelegates::LevelAddedToWorldPreBeginPlay.AddLambda(
			[&](ULevel* Level, UWorld*)
			{
				const UWorldPartitionRuntimeCell* Cell = Level->GetWorldPartitionRuntimeCell();
				if (Cell && Cell->GetCurrentState() == EWorldPartitionRuntimeCellState::Activated && Cell->GetLevel() == Level)
				{
					ActivatedAtEvent.Add(Cell->GetName());
				}
			});
		// The pawn of the player is what cells are streamed around, so nothing more came in before
		// this login.
		APlayerController* Player = World.Join();
		ASSERT_TRUE(Player);
		World->BlockTillLevelStreamingCompleted();
		EXPECT_EQ(CountStarts(), 3); // the near one and the stand-in
		// Agrees with the count: one start was there before, and two cells with one each make
		// three.
		EXPECT_EQ(ActivatedAtEvent.Num(), 2);
		FWorldDelegates::LevelAddedToWorldPreBeginPlay.Remove(Handle);

		// Asks about an imagined source at a location, without moving anybody there or loading
		// anything.
		const auto IsActivatedAround = [&World](const FVector& Location)
		{
			const TArray<FWorldPartitionStreamingSource> Sources = { FWorldPartitionStreamingSource(
				TEXT("Question"), Location, FRotator::ZeroRotator, EStreamingSourceTargetState::Activated) };
			return World->GetWorldPartition()->IsStreamingCompleted(&Sources);
		};
		const FVector Near = Player->GetPawn()->GetActorLocation();
		const FVector Far(20000, 0, 0);
		EXPECT_TRUE(IsActivatedAround(Near));
		EXPECT_FALSE(IsActivatedAround(Far));

		Player->GetPawn()->SetActorLocation(Far);
		World->BlockTillLevelStreamingCompleted();
		EXPECT_EQ(CountStarts(), 3); // another near one
		// The count is 3 both before and after the move, so these two checks are needed to show
		// that cells were really exchanged.
		EXPECT_FALSE(IsActivatedAround(Near));
		EXPECT_TRUE(IsActivatedAround(Far));
		// A range of 30000 reaches beyond the 20000 between Far and the origin, so a further start
		// comes in without anybody moving.
		World.Exec(TEXT("wp.Runtime.OverrideRuntimeSpatialHashLoadingRange -grid=0 -range=30000"));
		World->BlockTillLevelStreamingCompleted();
		EXPECT_EQ(CountStarts(), 4);

		int32 NumLOD = 0;
		World->GetWorldPartition()->RuntimeHash->ForEachStreamingCells(
			[&NumLOD](const UWorldPartitionRuntimeCell* Cell)
			{
				NumLOD += Cell->GetIsHLOD();
				// Returning true goes on to the next cell, false would end the walk.
				return true;
			});
		EXPECT_EQ(NumLOD, 1);
	}

	TEST_F(WorldStart, KeepsWorldsApart)
	{
		FTestWorld& First = OpenWorld(TEXT("/Tests/Maps/Empty"), PlainGame);
		// The same map is opened twice at the same time. Two packages cannot share a name, so the
		// second one carries a prefix, which is removed for the comparison below.
		FTestWorld& Second = OpenWorld(TEXT("/Tests/Maps/Empty"), { NM_Standalone, UGameInstance::StaticClass() });
		EXPECT_NE(First.Get(), Second.Get());
		EXPECT_EQ(First->GetNetMode(), NM_DedicatedServer);
		EXPECT_EQ(Second->GetNetMode(), NM_Standalone);
		EXPECT_TRUE(First->GetOutermost()->GetName() == TEXT("/Tests/Maps/Empty"));
		EXPECT_TRUE(UWorld::RemovePIEPrefix(Second->GetOutermost()->GetName()) == TEXT("/Tests/Maps/Empty"));

		// Ticks the worlds directly, so that each gets a step of its own. A clock shared between
		// them would show the same time in both.
		First->Tick(LEVELTICK_All, 2.f);
		Second->Tick(LEVELTICK_All, 0.5f);
		EXPECT_DOUBLE_EQ(First->GetTimeSeconds(), 2.0);
		EXPECT_DOUBLE_EQ(Second->GetTimeSeconds(), 0.5);

		// One without any game: nothing in it ever plays.
		UWorld* Bare = UWorld::CreateWorld(EWorldType::Game, false);
		// Has to come before the spawn: an actor spawned into a world that is not initialised
		// would not be initialised itself.
		Bare->InitializeActorsForPlay(FURL());
		ARecorder* Still = Bare->SpawnActor<ARecorder>();
		Bare->BeginPlay();
		Bare->Tick(LEVELTICK_All, 1.f);
		EXPECT_TRUE(Still->IsActorInitialized());
		EXPECT_FALSE(Still->HasActorBegunPlay());
		EXPECT_EQ(Still->NumTicks, 0);
		EXPECT_FALSE(Bare->GetAuthGameMode() || Bare->GetGameState() || Bare->GetFirstPlayerController() || Bare->GetGameInstance());
		// This world was not opened through the fixture, so the test has to destroy it.
		Bare->DestroyWorld(false);
	}

	TEST_F(WorldStart, RefusesMapsThatDoNotExist)
	{
		// Has to exist before the opening, whose log line is looked for below.
		FLogLines Log;
		FTestWorld& World = OpenWorld(TEXT("/Game/Maps/Nowhere"), PlainGame);
		EXPECT_TRUE(World.GetError().Contains(TEXT("/Game/Maps/Nowhere")));
		EXPECT_TRUE(Log.Contains(TEXT("There is no map '/Game/Maps/Nowhere'")));
		ASSERT_TRUE(World.Get()); // the one it stands in until it has a map
		// Even after the failed opening there must be a world that gets through a frame.
		Tick();
	}

	TEST_F(WorldStart, ReadsWhatIsLeftOfABrokenMap)
	{
		// Lines are put into the map file behind its first line, and Message is what the reader
		// has to log about them.
		struct FCase
		{
			const TCHAR* Lines;
			const TCHAR* Message;
		};
		const FCase Cases[] = {
			{ TEXT("[Actor A Class=/Script/Engine.NoSuchActor]"),
				TEXT("Broken.txt(2): A: expected Class= and an actor class that exists, found '/Script/Engine.NoSuchActor'") },
			{ TEXT("[Actor A Class=/Script/Engine.Pawn Location=1,2]"),
				TEXT("Broken.txt(2): Location: expected three numbers with commas between them, found '1,2'") },
			{ TEXT("[Actor A Class=/Script/Engine.Pawn]\nColour=Red"), TEXT("Broken.txt(3): Pawn has no property 'Colour'") },
			{ TEXT("[Actor A Class=/Script/Engine.Character]\nMesh=None"),
				TEXT("Broken.txt(3): Mesh: a part that the native class has made cannot be left out") },
			{ TEXT("[Actor A Class=/Script/Engine.PlayerStart]\n[Actor A Class=/Script/Engine.PlayerStart]"), TEXT("Broken.txt(3): A: expected a new name") },
			{ TEXT("[Actor A Class=/Script/Engine.PlayerStart]\n[Component Nose]"), TEXT("Broken.txt(3): A has no component 'Nose'") },
			{ TEXT("[Actor A Class=/Script/Engine.PlayerStart Grid=None]\n[Grid Some]"), TEXT("Broken.txt(2): A: there is no [Grid None]") },
			{ TEXT("[Level /Tests/Maps/Nowhere]"), TEXT("Broken.txt(2): expected a map that exists") },
			{ TEXT("[Level /Tests/Maps/Empty DataLayer=/Tests/Maps/Empty.Layer]"), TEXT("Broken.txt(2): DataLayer: expected a data layer that exists") },
			{ TEXT("[Level /Tests/Maps/Empty DataLayer=/Game/World/Events.Layer_Glow Load=Now]"), TEXT("Broken.txt(2): expected no Load= beside DataLayer=") },
			{ TEXT("[Grid Some CellSize=-5]"), TEXT("Broken.txt(2): expected a CellSize of 100 or more") },
		};
		const FString Folder = FPaths::ProjectSavedDir() + TEXT("Maps/");
		// Makes /Broken/Broken stand for Broken.txt in this folder, as long as the mount point is
		// registered.
		FPackageName::RegisterMountPoint(TEXT("/Broken/"), Folder);
		for (const FCase& Case : Cases)
		{
			// The actor Last comes behind the damage. Finding it in the world proves that the
			// reader went on after the faulty part.
			const FString Text = FString::Printf(TEXT("[World /Script/Engine.WorldSettings]\n%s\n[Actor Last Class=/Script/Engine.PlayerStart]\n"), Case.Lines);
			ASSERT_TRUE(FFileHelper::SaveStringToFile(Text, *(Folder + TEXT("Broken.txt"))));
			// A new one for each case, so that a message from an earlier round cannot pass for
			// this one.
			FLogLines Log;
			FTestWorld& World = OpenWorld(TEXT("/Broken/Broken?game=/Script/Engine.GameModeBase"), PlainGame);
			EXPECT_TRUE(Log.Contains(Case.Message)) << testing::PrintToString(FString(Case.Message));
			// Faults within a map are reported in the log, but the map still counts as opened.
			EXPECT_TRUE(World.GetError().IsEmpty());
			EXPECT_TRUE(FindObject<APlayerStart>(World->PersistentLevel, TEXT("Last")));
			// Every round writes and opens the same name, so the world has to be gone before the
			// next one.
			CloseWorld(World);
		}
		FPackageName::UnRegisterMountPoint(TEXT("/Broken/"), Folder);
	}

	TEST_F(WorldStart, TravelsWithItsOptions)
	{
		FTestWorld& World = OpenWorld(TEXT("/Tests/Maps/Order?Mode=Hard?Name=a=b"), PlainGame);
		// The second start writes the same events as the first one. Without the reset they would
		// count as having happened twice.
		FRecord::Events.Reset();
		EXPECT_TRUE(World->GetAuthGameMode()->OptionsString == TEXT("?Mode=Hard?Name=a=b"));

		// A weak pointer tells when the old world is gone without keeping it alive.
		const TWeakObjectPtr<UWorld> Before = World.Get();
		// The travel is just noted here and carried out in the next Tick, which is why the old
		// world is still valid on the next line. The URL is relative: Mode is replaced, while Name
		// and the map are kept.
		EXPECT_TRUE(World->ServerTravel(TEXT("?Mode=Easy")));
		EXPECT_TRUE(Before.IsValid());
		Tick();
		EXPECT_FALSE(Before.IsValid());
		EXPECT_TRUE(World->GetAuthGameMode()->OptionsString == TEXT("?Mode=Easy?Name=a=b"));
		ExpectOrder({ TEXT("Placed ends play: 1"), TEXT("InitGame"), TEXT("Placed begins play") }); // LevelTransition
		EXPECT_TRUE(World->GetOutermost()->GetName() == TEXT("/Tests/Maps/Order"));

		// The players are not sent away for a mistyped address.
		const TWeakObjectPtr<UWorld> Kept = World.Get();
		// The first two name something that is not a map or does not exist. The others bring a
		// host, a bad port or a protocol along, and a server may travel just to maps of its own.
		const struct
		{
			const TCHAR* URL;
			const TCHAR* Reason;
		} Refused[] = {
			{ TEXT("/Game/Subsystems/ChatManager"), TEXT("is no map") },
			{ TEXT("/Tests/Maps/Nowhere"), TEXT("There is no map") },
			{ TEXT("127.0.0.1:7778/Tests/Maps/Empty"), TEXT("only maps of its own") },
			{ TEXT("Door:99999/Tests/Maps/Empty"), TEXT("only maps of its own") },
			{ TEXT("https:///Tests/Maps/Empty"), TEXT("only maps of its own") },
		};
		for (const auto& [URL, Reason] : Refused)
		{
			FLogLines Log;
			EXPECT_FALSE(World->ServerTravel(URL)) << testing::PrintToString(FString(URL));
			EXPECT_TRUE(Log.Contains(Reason)) << testing::PrintToString(FString(URL));
			// A refused travel must leave nothing behind that a later frame would carry out.
			EXPECT_TRUE(World->NextURL.IsEmpty());
		}
		// This is the frame in which a noted travel would take place. The same world afterwards
		// shows that none was pending.
		Tick();
		EXPECT_TRUE(Kept.IsValid() && Kept.Get() == World.Get());
	}
}
