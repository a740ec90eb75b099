/*
 * Plays networked worlds over simulated lines with delay, loss, duplicates or little bandwidth.
 * The FBadLine tests run once for each way of choosing what to send: PlayAtRandom changes the
 * server's actors, and Describe turns a world into text, which must be equal on both sides after a
 * quiet spell. The FConnections tests load the line instead, mostly with FBusyActors, and measure
 * how long clients wait or how many bytes flow. The replication driver is chosen before the first
 * client joins. Line conditions stay in force until the next call sets others.
 */
#include "BasicReplicationGraph.h"
#include "Engine/NetConnection.h"
#include "Net/Core/PushModel/PushModel.h"
#include "NetFixture.h"
#include "RoughLines.h"
#include "SeedOf.h"

/** Everything that both sides are to agree on, as text. */
static FString Describe(UWorld* World)
{
	TArray<FString> Lines;
	for (TActorIterator<ANetActor> It(World); It; ++It)
	{
		// Other actors are named by their location, since pointers mean nothing in another world.
		// PlayAtRandom spawns at most one actor in a frame and uses the frame as X, so no two of
		// its actors share a starting place.
		FString Line = FString::Printf(TEXT("%s: %d %s %s %d %d friend %s items"), *It->GetActorLocation().ToString(), It->Number, *It->Text,
			*It->Place.ToString(), It->Pushed, It->Counter.Value, It->Friend ? *It->Friend->GetActorLocation().ToString() : TEXT("none"));
		TArray<FString> Items;
		for (const FNetItem& Item : It->Items.Items)
		{
			Items.Add(FString::Printf(TEXT(" %d for %s"), Item.Value, Item.Target ? *Item.Target->GetActorLocation().ToString() : TEXT("none")));
		}
		// Replicated items may arrive in another order than on the server, so their order must not
		// count. The same holds for the actors, whose lines are sorted below.
		Items.Sort();
		Line += FString::Join(Items, TEXT(","));
		for (const UNetPart* Part : It->Parts)
		{
			// A part that has not arrived shows as -1 and makes the texts differ.
			Line += FString::Printf(TEXT(" part %d"), Part ? Part->Level : -1);
		}
		Lines.Add(Line);
	}
	Lines.Sort();
	return FString::Join(Lines, TEXT("\n"));
}

/** The way in which the server chooses what its clients get. */
class FBadLine : public FNetFixture, public testing::WithParamInterface<const char*>
{
protected:
	/** Replaces the game's graph, which the configuration names, with the basic graph or with the net driver's own choice. */
	static void ChooseReplicationDriver(UNetDriver* Driver)
	{
		// The parameter is a plain C string, so one side becomes a std::string to compare the text
		// and not the pointers. "GameGraph" leaves the driver as it is.
		if (GetParam() != std::string("GameGraph"))
		{
			Driver->SetReplicationDriver(GetParam() == std::string("BasicGraph") ? NewObject<UBasicReplicationGraph>(Driver) : nullptr);
		}
	}

	/** Spawns, changes and destroys actors at random. At the end, every client is to get all of them. */
	void PlayAtRandom(FTestWorld& Server, int32 Seed, int32 NumFrames, TFunctionRef<void()> OnFrame = [] {});
};

// Names the tests after their drivers instead of numbering them.
INSTANTIATE_TEST_SUITE_P(All, FBadLine, testing::Values("Driver", "BasicGraph", "GameGraph"), [](const auto& Info) { return std::string(Info.param); });

void FBadLine::PlayAtRandom(FTestWorld& Server, int32 Seed, int32 NumFrames, TFunctionRef<void()> OnFrame)
{
	FRandomStream Random(SeedOf(Seed));
	TArray<ANetActor*> Actors;
	for (int32 Frame = 0; Frame < NumFrames; ++Frame)
	{
		// New actors come in about one frame of five, until there are 60.
		if (Actors.Num() < 60 && Random.FRand() < 0.2f)
		{
			Actors.Add(Server->SpawnActor<ANetActor>(FVector(Frame, 0, 0), FRotator::ZeroRotator));
		}
		for (int32 Change = 0; Change < 8 && Actors.Num() > 0; ++Change)
		{
			const int32 Index = Random.RandHelper(Actors.Num());
			ANetActor* Actor = Actors[Index];
			switch (Random.RandHelper(15))
			{
			case 0: Actor->Number = Frame; break;
			case 1: Actor->Text = FString::Printf(TEXT("%d"), Frame); break;
			case 2: Actor->Place.X = Frame; break;
			case 3:
				Actor->Pushed = Frame;
				// A push-model property is compared and sent only after it has been marked.
				MARK_PROPERTY_DIRTY_FROM_NAME(ANetActor, Pushed, Actor);
				break;
			case 4: Actor->Counter.Value += Frame; break;
			case 5: Actor->Friend = Actors[Random.RandHelper(Actors.Num())]; break;
			case 6:
				Actor->Items.Items.AddDefaulted_GetRef().Value = Frame;
				Actor->Items.Items.Last().Target = Actors[Random.RandHelper(Actors.Num())];
				// Items are sent by their own change marks, so a new one must be marked, and a
				// removal marks the whole array.
				Actor->Items.MarkItemDirty(Actor->Items.Items.Last());
				break;
			case 7:
				if (Actor->Items.Items.Num() > 0)
				{
					Actor->Items.Items.RemoveAt(0);
					Actor->Items.MarkArrayDirty();
				}
				break;
			case 8: Actor->AddPart(Frame); break;
			case 9: Actor->FlushNetDormancy(); break;
			// Changes to a dormant actor wait on the server until it is flushed or awake again.
			case 10: Actor->SetNetDormancy(Random.FRand() < 0.5f ? DORM_DormantAll : DORM_Awake); break;
			case 11:
				Actor->bAlwaysRelevant = !Actor->bAlwaysRelevant;
				// The actor is relevant either to everyone or to its owner alone, so clients lose
				// it and get it back during the game.
				Actor->bOnlyRelevantToOwner = !Actor->bAlwaysRelevant;
				break;
			case 12:
				if (Actor->Parts.Num() > 0)
				{
					Actor->Parts.Last()->Level = Frame;
				}
				break;
			// Together with the case of relevance above, this moves an actor in and out of the
			// first player's sight.
			case 13: Actor->SetOwner(Actor->GetOwner() ? nullptr : Server->GetFirstPlayerController()); break;
			default:
				// This branch is drawn once in 15 changes and destroys in a twentieth of those, so
				// at 8 changes a frame an actor goes about every 38 frames.
				if (Random.FRand() < 0.05f)
				{
					for (ANetActor* Other : Actors)
					{
						// Friends and items must let go of the actor before it is destroyed, since
						// Describe and later changes follow these pointers.
						Other->Friend = Other->Friend == Actor ? nullptr : Other->Friend.Get();
						Other->Items.Items.RemoveAll([Actor](const FNetItem& Item) { return Item.Target == Actor; });
						Other->Items.MarkArrayDirty();
					}
					Actor->Destroy();
					// The list holds plain pointers, so the entry must go along with the actor.
					// The next change draws a new index.
					Actors.RemoveAt(Index);
				}
			}
		}
		Tick();
		OnFrame();
	}
	for (ANetActor* Actor : Actors)
	{
		// Undoes whatever may still hide an actor from a client. Nothing is sent here: the caller
		// must let time pass before it compares.
		Actor->bAlwaysRelevant = true;
		Actor->bOnlyRelevantToOwner = false;
		Actor->SetNetDormancy(DORM_Awake);
	}
}

TEST_P(FBadLine, AWorldPlayedOverItEndsEqual)
{
	NetSockets::SetLocalConditions({ .Delay = 0.1, .Jitter = 0.06, .Loss = 0.05, .Duplicates = 0.02, .Seed = SeedOf(11) });
	FTestWorld& Server = Open();
	ChooseReplicationDriver(Server->GetNetDriver());
	Server->GetNetDriver()->RelevantTimeout = 0.3f; // actors go and come back all the time
	FTestWorld& First = Join(Server);
	FTestWorld& Second = Join(Server);
	ASSERT_TRUE(First.GetPlayer() && Second.GetPlayer());
	PlayAtRandom(Server, 4, 900);
	Advance(5.0);
	const FString Expected = Describe(Server);
	// Two empty worlds would be equal as well.
	EXPECT_FALSE(Expected.IsEmpty());
	EXPECT_EQ(Describe(First), Expected);
	EXPECT_EQ(Describe(Second), Expected);
	const UNetConnection* Connection = First->GetNetDriver()->ServerConnection;
	// Shows that the line really lost packets, so that the equality above means something.
	EXPECT_GT(Connection->InTotalPacketsLost, 0);
	// The way out and back takes 0.2 seconds by the delay alone, and jitter and the frames on both
	// sides add to it. Values from 0.18 to 0.42 pass.
	EXPECT_NEAR(Connection->AvgLag, 0.3, 0.12);
}

TEST_P(FBadLine, AWorldPlayedThroughAllItsTroublesEndsEqual)
{
	constexpr int32 NumFrames = 2400;
	struct FSeeds
	{
		// One seed each for the troubles of the lines, for their losses and for the changes in the
		// game.
		int32 Troubles, Losses, Play;
	};
	// These seeds have found faults. As soon as the game draws another number of random numbers, they are as good as any others.
	const FSeeds Games[] = { { -1640044686, 327649735, -1669157485 }, { 1599641437, -155137666, 247689866 } };
	for (const FSeeds& Seeds : Games)
	{
		FRoughLines Lines(SeedOf(Seeds.Troubles));
		Lines.SetAll({ .Delay = 0.05, .Jitter = 0.03, .Loss = 0.05, .Duplicates = 0.02, .Seed = SeedOf(Seeds.Losses) });
		FTestWorld& Server = Open();
		ChooseReplicationDriver(Server->GetNetDriver());
		Server->GetNetDriver()->RelevantTimeout = 0.3f;
		FTestWorld* const Clients[] = { &Join(Server), &Join(Server), &Join(Server) };
		std::string Troubles;
		PlayAtRandom(Server, Seeds.Play, NumFrames,
			[&]
			{
				for (size_t Index = 0; Index < std::size(Clients); ++Index)
				{
					const std::string News = Lines.Tick(*Clients[Index], DefaultStep);
					// Collects what happened to which client, to be printed if the worlds differ.
					Troubles += News.empty() ? News : std::to_string(Index) + ": " + News + "\n";
				}
			});
		// The lines must be good again before the wait, or the last changes might still be under
		// way at the comparison.
		Lines.SetAll({});
		Advance(5.0);
		const FString Expected = Describe(Server);
		for (FTestWorld* const Client : Clients)
		{
			EXPECT_EQ(Describe(*Client), Expected) << Troubles;
			CloseWorld(*Client);
		}
		CloseWorld(Server);
	}
}

TEST_P(FBadLine, APlayerArrivesBeforeEverythingElse)
{
	FTestWorld& Server = Open();
	ChooseReplicationDriver(Server->GetNetDriver());
	// This actor exists before any client joins, so it could overtake the player on the line.
	Server->SpawnActor<ANetActor>();
	for (int32 Seed = 0; Seed < 10; ++Seed)
	{
		// Ten seeds let the heavy loss strike different packets of the join.
		NetSockets::SetLocalConditions({ .Delay = 0.05, .Loss = 0.4, .Seed = SeedOf(Seed) });
		// Clears the events of the previous client, so that the positions below belong to this
		// one.
		FNetEvents::Events.Reset();
		FTestWorld& Client = Join(Server);
		ASSERT_TRUE(AdvanceUntil([&] { return Find<ANetActor>(Client) != nullptr; }));
		// An event that is not found has a negative position, which would pass the comparison
		// below.
		EXPECT_GE(FNetEvents::Find(TEXT("client: player begins")), 0);
		EXPECT_LT(FNetEvents::Find(TEXT("client: player begins")), FNetEvents::Find(TEXT("client: begins with")));
		CloseWorld(Client);
	}
}

/** Actors that change in each frame by more than a connection may send. */
class FBusyActors
{
public:
	explicit FBusyActors(UWorld* World)
	{
		for (int32 Index = 0; Index < 100; ++Index)
		{
			Actors.Add(World->SpawnActor<ANetActor>());
		}
	}

	void Change()
	{
		// The number makes each text new. With about 40 characters for each of 100 actors, more
		// than 4000 bytes change per call.
		++NumChanges;
		for (ANetActor* const Actor : Actors)
		{
			Actor->Text = FString::Printf(TEXT("This value changes in each frame, as in %d"), NumChanges);
		}
	}

private:
	TArray<ANetActor*> Actors;
	int32 NumChanges = 0;
};

TEST_F(FConnections, ANarrowLineStillCarriesAnswers)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	FBusyActors Actors(Server);
	Advance(1.0);
	const int32 Port = Client->GetNetDriver()->GetSocket()->GetLocalAddress().Port;
	NetSockets::SetLocalConditions({ .Delay = 0.05, .BytesPerSecond = 5000.0, .Port = Port });
	double Longest = 0.0, Waited = 0.0;
	int32 NumAnswers = 0;
	for (int32 Frame = 0; Frame < 1800; ++Frame)
	{
		Actors.Change();
		// The next answer is sent only after the last one has arrived. At first both counts are 0
		// and number 1 goes out; number 2 waits until the client holds one entry. Longest is
		// therefore the longest time for which a single answer was under way.
		if (PlayerOf(Client)->Numbers.Num() == NumAnswers)
		{
			PlayerAtServer(Server)->Client_Number(++NumAnswers);
			Waited = 0.0;
		}
		Tick();
		Waited += DefaultStep;
		Longest = FMath::Max(Longest, Waited);
	}
	EXPECT_LT(Longest, 4.0) << "seconds until the client has an answer";
}

TEST_F(FConnections, AllActorsArriveOverANarrowLineWhileSomeOfThemChange)
{
	constexpr int32 NumActors = 500;
	struct FCase
	{
		double BytesPerSecond;
		int32 NumChanging;
		double MaxSeconds;
	};
	for (const FCase& Case : { FCase{ 3000.0, 10, 45.0 }, FCase{ 10'000.0, 50, 30.0 } })
	{
		SCOPED_TRACE(testing::Message() << Case.NumChanging << " actors change, and the line carries " << Case.BytesPerSecond << " bytes per second.");
		// The previous case left a narrow line behind, and this server should open without it.
		NetSockets::SetLocalConditions({});
		FTestWorld& Server = Open();
		TArray<ANetActor*> Actors;
		for (int32 Index = 0; Index < NumActors; ++Index)
		{
			Actors.Add(Server->SpawnActor<ANetActor>());
			Actors.Last()->Text = TEXT("A text of some length lets the actor take a while to arrive.");
			Actors.Last()->AddPart(Index);
		}
		NetSockets::SetLocalConditions({ .Delay = 0.05, .BytesPerSecond = Case.BytesPerSecond });
		FTestWorld& Client = Join(Server);
		ASSERT_TRUE(Client.GetPlayer());
		// This condition also does work: whenever AdvanceUntil asks, the first actors change again
		// and compete with those that have not arrived yet.
		const auto HaveAllArrived = [&]
		{
			for (int32 Index = 0; Index < Case.NumChanging; ++Index)
			{
				++Actors[Index]->Number;
			}
			int32 Num = 0;
			for (TActorIterator<ANetActor> It(Client); It; ++It)
			{
				++Num;
			}
			return Num == NumActors;
		};
		EXPECT_TRUE(AdvanceUntil(HaveAllArrived, Case.MaxSeconds));
		CloseWorld(Client);
		CloseWorld(Server);
	}
}

TEST_F(FConnections, AnActorGoesOnMovingWhileOthersArriveOverANarrowLine)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ANetActor* const Actor = Server->SpawnActor<ANetActor>();
	Advance(1.0);
	const ANetActor* const Copy = Find<ANetActor>(Client);
	ASSERT_TRUE(Copy);
	NetSockets::SetLocalConditions({ .Delay = 0.05, .BytesPerSecond = 5000.0 });
	// The texts alone are 150,000 characters, which is 30 seconds of this line at one byte each.
	for (int32 Index = 0; Index < 500; ++Index)
	{
		Server->SpawnActor<ANetActor>()->Text = FString::ChrN(300, TEXT('a'));
	}
	double Still = 0.0, Longest = 0.0;
	for (int32 Frame = 0; Frame < 900; ++Frame)
	{
		const int32 Before = Copy->Number;
		++Actor->Number;
		Tick();
		// Adds up the time since the copy last changed and starts again from zero with a change.
		Still = Copy->Number == Before ? Still + DefaultStep : 0.0;
		Longest = FMath::Max(Longest, Still);
	}
	EXPECT_LT(Longest, 12.0) << "seconds without a change";
}

TEST_F(FConnections, OnlyANarrowLineIsGivenLess)
{
	FTestWorld& Server = Open();
	FBusyActors Actors(Server);
	FTestWorld& Client = Join(Server);
	const UNetConnection* const Connection = Server->GetNetDriver()->ClientConnections[0];
	const auto Play = [&](double Seconds, float Step = DefaultStep)
	{
		for (double Played = 0.0; Played < Seconds; Played += Step)
		{
			Actors.Change();
			Tick(Step);
		}
	};
	// The usual line loses a tenth of its packets. Loss by itself must not be taken for a narrow
	// line.
	const FNetLineConditions Usual = { .Delay = 0.05, .Jitter = 0.03, .Loss = 0.1 };
	// Each trouble runs on the same connection and must leave no lasting slowdown. The long frames
	// are steps of 0.1 seconds, and the save is a single step of 5 seconds.
	const std::pair<const char*, TFunction<void()>> Cases[] = {
		{ "The player has just joined.", [] {} },
		{ "The line was dead for a short time.",
			[&]
			{
				NetSockets::SetLocalConditions({ .Loss = 1.0 });
				Play(1.5);
			} },
		{ "The line was dead for long.",
			[&]
			{
				NetSockets::SetLocalConditions({ .Loss = 1.0 });
				Play(12.0);
			} },
		{ "Nothing reached the client.",
			[&]
			{
				NetSockets::SetLocalConditions({ .Port = Client->GetNetDriver()->GetSocket()->GetLocalAddress().Port, .bIsDeaf = true });
				Play(12.0);
			} },
		{ "The client's machine stood still.",
			[&]
			{
				Client->bShouldTick = false;
				Play(3.0);
				Client->bShouldTick = true;
			} },
		{ "The server's frames are long.", [&] { Play(3.0, 0.1f); } },
		{ "The server has saved.", [&] { Play(5.0, 5.f); } },
	};
	constexpr int32 NumMoments = 5; // The server measures its lines every few seconds, so each trouble comes at several moments between two measurements.
	for (int32 Moment = 0; Moment < NumMoments; ++Moment)
	{
		for (const auto& [Name, Happen] : Cases)
		{
			SCOPED_TRACE(Name);
			NetSockets::SetLocalConditions(Usual);
			// Shifts the trouble by 0, 0.6, 1.2, 1.8 and 2.4 seconds.
			Play(Moment * 0.6);
			Happen();
			NetSockets::SetLocalConditions(Usual);
			Play(1.5); // The server tries a silent line only once in a second.
			const int64 NumBytesBefore = Connection->OutTotalBytes;
			Play(3.0);
			// In 3 seconds the server must send more than nine tenths of what the connection's
			// speed permits. At a speed of 100,000 bytes per second that would be more than
			// 270,000 bytes.
			ASSERT_GT(Connection->OutTotalBytes - NumBytesBefore, 0.9 * 3.0 * Connection->CurrentNetSpeed);
		}
	}
}

TEST_F(FConnections, ALineThatWasNarrowIsSoonGivenAllAgain)
{
	FTestWorld& Server = Open();
	FBusyActors Actors(Server);
	FTestWorld& Client = Join(Server);
	const UNetConnection* const Connection = Server->GetNetDriver()->ClientConnections[0];
	const int32 Port = Client->GetNetDriver()->GetSocket()->GetLocalAddress().Port;
	// Keeps the actors busy for a while and returns the bytes per second that the server sent
	// meanwhile.
	const auto Play = [&](double Seconds)
	{
		const int64 NumBytesBefore = Connection->OutTotalBytes;
		for (double Played = 0.0; Played < Seconds; Played += DefaultStep)
		{
			Actors.Change();
			Tick();
		}
		return double(Connection->OutTotalBytes - NumBytesBefore) / Seconds;
	};
	constexpr double MostSeconds = 7.0;
	for (const double Loss : { 0.0, 0.05 })
	{
		NetSockets::SetLocalConditions({ .Delay = 0.05, .BytesPerSecond = 5000.0, .Port = Port });
		Play(60.0);
		// The server must have slowed down to less than three times what the line carries.
		// Otherwise there would be no recovery to measure below.
		ASSERT_LT(Play(3.0), 15'000.0);
		NetSockets::SetLocalConditions({ .Delay = 0.05, .Loss = Loss, .Port = Port });
		Play(MostSeconds);
		// The seconds before this are the time allowed for recovery, so only what flows after them
		// is measured.
		EXPECT_GT(Play(3.0), 0.9 * Connection->CurrentNetSpeed) << "with a loss of " << Loss;
	}
}

TEST_F(FConnections, PlayersShareANarrowLineOfTheServerEvenly)
{
	FTestWorld& Server = Open();
	FTestWorld* const Clients[] = { &Join(Server), &Join(Server), &Join(Server) };
	FBusyActors Actors(Server);
	// The port is the server's, so the three clients share one limit instead of having one each.
	NetSockets::SetLocalConditions({ .Delay = 0.05, .BytesPerSecond = 50'000.0, .Port = Server->URL.Port });
	for (double Played = 0.0; Played < 30.0; Played += DefaultStep)
	{
		Actors.Change();
		Tick();
	}
	TArray<int64> Received;
	for (const FTestWorld* const Client : Clients)
	{
		Received.Add((*Client)->GetNetDriver()->ServerConnection->InTotalBytes);
	}
	Received.Sort();
	// After sorting, the first client got the least and the last the most. The least must be at
	// least half of the most.
	EXPECT_GE(Received[0], Received.Last() / 2);
	// The line could carry 1,500,000 bytes in 30 seconds, and at least three quarters of that,
	// 1,125,000, must have been exceeded. Sharing evenly by sending little does not pass.
	EXPECT_GT(Received[0] + Received[1] + Received[2], 30 * 50'000 * 3 / 4) << "The line is used.";
}
