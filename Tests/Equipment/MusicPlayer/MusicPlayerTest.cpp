/*
 * The tests carry, put down, drop, save and steer the music player and compare the server's actor
 * with its copies on the clients. Many let players enter and call StartMusic, which works through
 * the player's keys; others spawn the box straight into a single world and set it to static mode.
 * A player's Own character and a client's box are other objects than those of the server, so a
 * change made on the server is mostly followed by Advance before a client is checked.
 */
#include "AkComponent.h"
#include "AkRtpc.h"
#include "Components/SkeletalMeshComponent.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "LocalPlayer.h"
#include "MusicFixture.h"
#include "MusicListener.h"
#include "SetValue.h"
#include "WheeledVehicles/KRDriveablePawn.h"

using MusicPlayer = FMusicFixture;

// One box passes through all its forms, and ExpectOneBox after each handover catches a lost or a
// doubled one. Tape, volume and song offset must come through to the end.
TEST_F(MusicPlayer, GoesFromHandToGroundToAnotherPlayerThroughADropAndASave)
{
	FPlayer Ada = Enter(TEXT("Ada"));
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(0, -5500, 0));
	StartMusic(Ada);
	ExpectOneBox("in hand");
	AKRBoomBoxPlayer* const Box = BoxOf(Ada.OnServer);
	ASSERT_TRUE(Box && BoxOf(Ada.Own));
	EXPECT_EQ(Box->GetCurrentTape(), Tape(TEXT("QuayDances")));
	EXPECT_TRUE(BoxOf(Ada.Own)->IsEffectivelyPlaying());
	EXPECT_FALSE(Box->IsEffectivelyPlaying()) << "a dedicated server hears nothing";
	EXPECT_EQ(CountActors<AKRBoomBoxPlayer>(*Ada.Client), 1);
	EXPECT_EQ(CountActors<AKRBoomBoxPlayer>(*Ben.Client), 1);

	AKRBoomBoxPlayer* const SeenByBen = FindActor<AKRBoomBoxPlayer>(*Ben.Client);
	ASSERT_TRUE(SeenByBen);
	// The two places lie 1500 units apart, so a copy that stayed where it was could not be within
	// 200 units of the carrier at both.
	for (const FVector& Place : { FVector(1500, -5000, 0), FVector(0, -5000, 0) })
	{
		MoveTo(Ada, Place);
		EXPECT_LT(FVector::Dist(SeenByBen->GetActorLocation(), Ada.OnServer->GetActorLocation()), 200.0) << "the sound goes with its carrier";
	}

	PutDownAt(Ada, FVector(300, -5000, 0));
	ExpectOneBox("on the ground");
	EXPECT_TRUE(Box->IsPutDown() && !HeldBy(Ada.OnServer));
	EXPECT_LT(FVector::Dist(SeenByBen->GetActorLocation(), FVector(300, -5000, 0)), 30.0);
	EXPECT_TRUE(SeenByBen->IsEffectivelyPlaying());
	// Offsets are in milliseconds. StartMusic alone lets half a second pass after the play key,
	// hence the bound of 500.
	const int32 OffsetOnGround = SongOffset(Box);
	EXPECT_GT(OffsetOnGround, 500);

	MoveTo(Ben, FVector(150, -5000, 0));
	LookAt(Ben, FVector(300, -5000, 20));
	EXPECT_EQ(Ben.Own->GetCachedLookAtDescription().ToString(), TEXT("Press E to pick up 1 Rattle Box"));
	Tap(Ben, EKeys::E);
	ExpectOneBox("with Ben");
	// The pointers must be the same as before: picking up hands on the existing actor, on the
	// server and on Ben's client, instead of spawning a new one.
	EXPECT_EQ(BoxOf(Ben.OnServer), Box);
	EXPECT_EQ(BoxOf(Ben.Own), SeenByBen);
	EXPECT_EQ(CoverOf(SeenByBen), TEXT("Cover_QuayDances"));
	EXPECT_TRUE(SeenByBen->IsEffectivelyPlaying());
	EXPECT_GT(SongOffset(Box), OffsetOnGround) << "the song goes on";

	// The volume is moved away from its default of 1 and the song is stopped, so that the values
	// found after the restart can only come from the saved state.
	Box->SetVolumeNormalized(0.25f, Ben.OnServer);
	Box->StopNow(Ben.OnServer);
	const int32 OffsetInItem = SongOffset(Box);
	UKRInventoryComponent& Hands = HandsOf(Ben.OnServer);
	// The drop is made from the stack in the first hand slot, so it has to come before the hands
	// are emptied. Until then the box exists twice, which is why the count follows later.
	AKRItemPickup* const Drop = AKRItemPickup_Spawnable::CreateItemDrop(&Hands, Hands.GetStackFromIndex(0), FVector(200, -5000, 0), FRotator::ZeroRotator);
	Hands.Empty();
	Advance(0.2);
	ExpectOneBox("dropped");

	Ada.OnServer->PickUpItem(Drop);
	const int32 Index = Ada.OnServer->GetInventory()->GetRelevantStackIndexes({ BoxItem() }, 1, true)[0];
	// The whole stack is copied before its slot is cleared, because the item state in it carries
	// tape, volume and offset. A new stack of the same class would lose them.
	const FInventoryStack Stack = Ada.OnServer->GetInventory()->GetStackFromIndex(Index);
	Ada.OnServer->GetInventory()->RemoveAllFromIndex(Index);
	Slot(Ada.OnServer, Stack);
	Advance(0.5);
	ExpectOneBox("with Ada again");

	CloseWorld(*Ada.Client);
	CloseWorld(*Ben.Client);
	RestartServer();
	ExpectOneBox("after the restart");
	// Ada is entered anew under the same name, since her former client world is closed and the
	// server's characters were replaced by the restart.
	Ada = Enter(TEXT("Ada"));
	ExpectOneBox("with Ada after the restart");
	AKRBoomBoxPlayer* const Loaded = BoxOf(Ada.Own);
	ASSERT_TRUE(Loaded);
	EXPECT_EQ(CoverOf(Loaded), TEXT("Cover_QuayDances"));
	EXPECT_EQ(Loaded->GetCurrentTape(), Tape(TEXT("QuayDances")));
	EXPECT_EQ(Loaded->GetAudioVolume(), 0.25f);
	// The song was stopped before the drop, so its offset must not have run on in the item, in the
	// save or in the new world.
	EXPECT_NEAR(SongOffset(Loaded), OffsetInItem, 100);
	EXPECT_FALSE(Loaded->IsCurrentlyPlaying());
}

TEST_F(MusicPlayer, PlaysTheSamePlaceOfTheSongForEverybodyAlsoAfterALateJoinAndARestart)
{
	// The server's box is the measure, and a client may be off by 100 milliseconds. A failed
	// ASSERT_TRUE leaves only this lambda, not the test.
	const auto ExpectSamePlace = [&](const FPlayer& Player, const char* When)
	{
		AKRBoomBoxPlayer* const Heard = FindActor<AKRBoomBoxPlayer>(*Player.Client);
		ASSERT_TRUE(Heard && Heard->IsEffectivelyPlaying()) << When;
		EXPECT_NEAR(SongOffset(Heard), SongOffset(FindActor<AKRBoomBoxPlayer>(*Server)), 100) << When;
	};
	FPlayer Ada = Enter(TEXT("Ada"));
	StartMusic(Ada);
	Advance(5.0);
	ExpectSamePlace(Ada, "in hand");
	// The song has run for more than five seconds by now, so a client that began it from zero on
	// joining would miss the limit by far.
	FPlayer Ben = Enter(TEXT("Ben"), FVector(0, -5500, 0));
	ExpectSamePlace(Ben, "after a late join");
	PutDownAt(Ada, FVector(300, -5000, 0));
	ExpectSamePlace(Ben, "on the ground");

	// The second song follows the first one, which takes 80 seconds, on every machine at once.
	Advance(80.0, 0.1f);
	// More than 85 seconds have been played in all, 80 of them on the first song, so index 1, the
	// second song, must be on.
	EXPECT_EQ(FindActor<AKRBoomBoxPlayer>(*Ben.Client)->GetState().mCurrentSongIx, 1);
	ExpectSamePlace(Ben, "in the second song");

	CloseWorld(*Ada.Client);
	CloseWorld(*Ben.Client);
	const int32 OffsetBefore = SongOffset(FindActor<AKRBoomBoxPlayer>(*Server));
	RestartServer();
	const int32 OffsetAfter = SongOffset(FindActor<AKRBoomBoxPlayer>(*Server));
	// The song must go on from the saved place: not from the start, and not more than two seconds
	// further.
	EXPECT_TRUE(OffsetAfter >= OffsetBefore && OffsetAfter < OffsetBefore + 2000) << OffsetBefore << " " << OffsetAfter;
	Ben = Enter(TEXT("Ben"), FVector(0, -5500, 0));
	ExpectSamePlace(Ben, "after the restart");
}

TEST_F(MusicPlayer, FallsSilentWhileItsOwnerIsAwayAndGoesOnWhenHeReturns)
{
	FPlayer Ada = Enter(TEXT("Ada"));
	StartMusic(Ada);
	AKRBoomBoxPlayer* const Box = BoxOf(Ada.OnServer);
	CloseWorld(*Ada.Client);
	Advance(1.0);
	// Playback stays enabled and is only held back by the missing owner. That is why it can go on
	// later without a key press.
	EXPECT_TRUE(Box->IsPlaybackEnabled() && !Box->IsPlaybackAllowedByPossessedStatus() && Box->IsInEquipmentMode());
	const int32 Offset = SongOffset(Box);
	Advance(5.0);
	EXPECT_EQ(SongOffset(Box), Offset);
	// No key is tapped after the return, so the music has to start again by itself.
	Ada = Enter(TEXT("Ada"));
	ASSERT_TRUE(BoxOf(Ada.Own));
	EXPECT_TRUE(BoxOf(Ada.Own)->IsEffectivelyPlaying());
	EXPECT_GT(SongOffset(Box), Offset);
}

TEST_F(MusicPlayer, PlaysOnWhileItsOwnerDrivesAndIsInHisHandAgainAfterwards)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	StartMusic(Ada);
	AKRBoomBoxPlayer* const Heard = BoxOf(Ada.Own);
	// The box in hand is visible and the one of a driver is not, but in both cases it must sound
	// and keep to the server's place in the song.
	const auto ExpectMusic = [&](bool bInHand)
	{
		EXPECT_TRUE(Heard->IsEffectivelyPlaying());
		EXPECT_EQ(Heard->GetMesh()->IsVisible(), bInHand);
		EXPECT_NEAR(SongOffset(Heard), SongOffset(FindActor<AKRBoomBoxPlayer>(*Server)), 100);
	};
	ExpectMusic(true);

	AKRDriveablePawn* const Cart = (*Server)->SpawnActor<AKRDriveablePawn>(LoadContentClass(TEXT("Travel/Vehicle_Gig")), FTransform(FVector(500, -5000, 100)));
	ASSERT_TRUE(Cart && Cart->DriverEnter(Ada.OnServer));
	Advance(2.0);
	// This makes sure that the client has taken over the cart before the box is expected to be
	// hidden.
	EXPECT_EQ(Ada.Client->GetPlayer()->GetPawn()->GetClass(), Cart->GetClass());
	ExpectMusic(false);
	ASSERT_TRUE(Cart->DriverLeave());
	Advance(2.0);
	ExpectMusic(true);
}

TEST_F(MusicPlayer, SoundsAndLooksTheSameForTheHostOfAGameAndForAGuest)
{
	Server = &OpenWorld(CourseMap + FString(TEXT("?listen")), { NM_ListenServer });
	AddLocalPlayer(*Server);
	Control(*Server);
	Place(Walker, FVector(0, -5000, 0));
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(0, -5500, 0));
	// The host has no client world of his own, so the server's world and the same Walker stand for
	// both sides.
	const FPlayer Host{ Server, Walker, Walker };
	StartMusic(Host);
	const auto ExpectMusic = [&](const char* When)
	{
		// Unlike a dedicated server, the host's world must itself play and show the box, so it
		// gets the same checks as the guest's.
		for (FTestWorld* const World : { Server, Ben.Client })
		{
			const AKRBoomBoxPlayer* const Box = FindActor<AKRBoomBoxPlayer>(*World);
			ASSERT_TRUE(Box) << When;
			EXPECT_TRUE(Box->IsEffectivelyPlaying() && Box->GetMesh()->IsVisible()) << When;
			EXPECT_EQ(CoverOf(Box), TEXT("Cover_QuayDances")) << When;
		}
	};
	ExpectMusic("in the host's hand");
	PutDownAt(Host, FVector(300, -5000, 0));
	ExpectMusic("on the ground");
	Ben.OnServer->PickUpBoomBox(FindActor<AKRBoomBoxPlayer>(*Server));
	Advance(0.5);
	ExpectMusic("in the guest's hand");
	ExpectOneBox("in the guest's hand");
}

TEST_F(MusicPlayer, GoesOnAfterASongAsItsRepeatModeSays)
{
	using ERepeat = EBoomBoxRepeatMode;
	struct FCase
	{
		ERepeat Mode;
		int32 Song, NextSong;
		bool bPlaysOn;
	};
	FTestWorld& World = OpenCourse();
	AKRBoomBoxPlayer* const Box = World->SpawnActor<AKRBoomBoxPlayer>(BoxClass());
	Box->SetMode(EBoomBoxMode::Static);
	// Without repeat, the tape stops at its last song, index 2, and stays there; with the tape
	// repeated, 2 is followed by 0; with the song repeated, 1 is followed by 1.
	for (const FCase& Case : { FCase{ ERepeat::NoRepeat, 0, 1, true }, FCase{ ERepeat::NoRepeat, 2, 2, false }, FCase{ ERepeat::RepeatTape, 1, 2, true },
			 FCase{ ERepeat::RepeatTape, 2, 0, true }, FCase{ ERepeat::RepeatSong, 1, 1, true } })
	{
		SCOPED_TRACE(testing::Message() << "mode " << int32(Case.Mode) << ", song " << Case.Song);
		// The song starts at its very end.
		Box->SetRepeatMode(Case.Mode, Walker);
		FKRBoomBoxItemState State;
		State.CurrentTape = Tape(TEXT("MarshEvenings"));
		State.CurrentSongIndex = Case.Song;
		// That is 1000 seconds.
		State.SongOffsetMS = 1000 * 1000;
		State.RepeatMode = Case.Mode;
		Box->LoadFromItemState(State);
		Box->PlayNow(Walker);
		Tick();
		Tick();
		EXPECT_EQ(Box->GetState().mCurrentSongIx, Case.NextSong);
		EXPECT_EQ(Box->IsPlaybackEnabled(), Case.bPlaysOn);
		EXPECT_EQ(Box->IsEffectivelyPlaying(), Case.bPlaysOn);
		// A small offset shows that the song was begun anew, or wound back where playback ended.
		EXPECT_LT(SongOffset(Box), 200);
	}

	// The last case left song 1 near its start, so the steps lead from 1 to 0, round to 2 and
	// round to 0 again. The mode is still RepeatSong, which must not hold the buttons back.
	Box->PrevNow(Walker);
	EXPECT_EQ(Box->GetState().mCurrentSongIx, 0);
	Box->PrevNow(Walker);
	EXPECT_EQ(Box->GetState().mCurrentSongIx, 2);
	Box->NextNow(Walker);
	EXPECT_EQ(Box->GetState().mCurrentSongIx, 0);
}

TEST_F(MusicPlayer, TellsItsListenersWhatChanges)
{
	FTestWorld& World = OpenCourse();
	AKRBoomBoxPlayer* const Box = World->SpawnActor<AKRBoomBoxPlayer>(BoxClass());
	UMusicListener* const Listener = NewObject<UMusicListener>(Box);
	const TScriptInterface<IKRBoomboxListenerInterface> Registered(Listener);
	Box->SetMode(EBoomBoxMode::Static);
	Box->RegisterStateListener(Registered);
	Listener->Take();
	// Registering reports the present state at once, even to a listener that is registered
	// already. Here that is no tape, and song -1 because none is chosen.
	Box->RegisterStateListener(Registered);
	EXPECT_EQ(Listener->Take(), TEXT("empty song -1 0/0 state 6 volume 1"));

	// LoadTapeNow takes its tape from mNextTape, so this must be set first.
	Box->mNextTape = Tape(TEXT("QuayDances"));
	Box->LoadTapeNow(Walker);
	EXPECT_EQ(Listener->Take(), TEXT("tape state 6 song 0 0/80 volume 1")) << "once, though it was registered twice";
	Box->PlayNow(Walker);
	Listener->Take();
	Tick(2.f);
	// What the long tick reported is dropped, so that the text below holds the single update of
	// one short tick.
	Listener->Take();
	Tick();
	EXPECT_EQ(Listener->Take(), TEXT("2/80"));
	// The second call changes nothing and must not be reported, so "volume 0.5" is expected once.
	Box->SetVolumeNormalized(0.5f, Walker);
	Box->SetVolumeNormalized(0.5f, Walker);
	Box->SetRepeatMode(EBoomBoxRepeatMode::NoRepeat, Walker);
	EXPECT_EQ(Listener->Take(), TEXT("volume 0.5 repeat 0"));
	Box->UnregisterStateListener(Registered);
	Tick();
	EXPECT_EQ(Listener->Take(), FString());
	// With its last listener gone the box need not tick, though nothing has stopped the song.
	EXPECT_FALSE(Box->IsActorTickEnabled());
}

TEST_F(MusicPlayer, IgnoresWhatAHostileClientMayNotAskFor)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(0, -5500, 0));
	StartMusic(Ada);
	AKRBoomBoxPlayer* const Box = BoxOf(Ada.OnServer);
	UKRBoomBoxRemoteCallObject* const Bens = UKRRemoteCallObject::GetOfFirstPlayer<UKRBoomBoxRemoteCallObject>(*Ben.Client);
	UKRBoomBoxRemoteCallObject* const Adas = UKRRemoteCallObject::GetOfFirstPlayer<UKRBoomBoxRemoteCallObject>(*Ada.Client);
	AKRBoomBoxPlayer* const SeenByBen = FindActor<AKRBoomBoxPlayer>(*Ben.Client);
	ASSERT_TRUE(Bens && Adas && SeenByBen);
	constexpr float NaN = std::numeric_limits<float>::quiet_NaN();

	// Ben does not carry the box, so he may not put it down; Ada does, but her place is not a
	// number.
	Bens->Server_PutBoomBoxDown(SeenByBen, FTransform::Identity);
	Adas->Server_PutBoomBoxDown(BoxOf(Ada.Own), FTransform(FVector(NaN, 0, 0)));
	// Ben may work the box in Ada's hand, as the tape change further down shows, so here the
	// values alone are the reason to refuse.
	Bens->Server_SetVolumeNormalized(SeenByBen, NaN);
	Bens->Server_SetRepeatMode(SeenByBen, EBoomBoxRepeatMode(77));
	Bens->Server_PlayNow(GetMutableDefault<AKRBoomBoxPlayer>(BoxClass()));
	Bens->Server_NextNow(nullptr);
	Advance(0.3);
	EXPECT_EQ(BoxOf(Ada.OnServer), Box);
	EXPECT_EQ(Box->GetAudioVolume(), 1.f);
	EXPECT_EQ(Box->GetRepeatMode(), EBoomBoxRepeatMode::RepeatTape);
	// The class default object is the template for boxes spawned later, so a call must not change
	// it.
	EXPECT_FALSE(GetDefault<AKRBoomBoxPlayer>(BoxClass())->IsPlaybackEnabled());

	// A tape without songs has no next one.
	Bens->Server_BeginChangeTapeSequence(SeenByBen, UKRTapeData::StaticClass());
	Bens->Server_LoadTapeNow(SeenByBen);
	Bens->Server_PlayNow(SeenByBen);
	Bens->Server_NextNow(SeenByBen);
	Bens->Server_PrevNow(SeenByBen);
	Bens->Server_SetVolumeNormalized(SeenByBen, 40.f);
	Advance(0.3);
	EXPECT_EQ(Box->GetCurrentTape(), UKRTapeData::StaticClass());
	EXPECT_EQ(Box->GetState().mCurrentSongIx, 0);
	// A volume of 40 must not get beyond 1.
	EXPECT_EQ(Box->GetAudioVolume(), 1.f);

	// While the carrier holds something else, that must stay.
	Slot(Ada.OnServer, TEXT("Mallet"));
	// The mallet is now the held item, so BoxOf would return null for Ada; hence the box is looked
	// up with FindActor below.
	HandsOf(Ada.OnServer).SetActiveIndex(1);
	Advance(0.3);
	Adas->Server_PutBoomBoxDown(FindActor<AKRBoomBoxPlayer>(*Ada.Client), FTransform(FQuat::Identity, FVector(1e30, 0, 0), FVector(1e6)));
	Advance(0.3);
	// The scale of a million must be replaced by one, and the place at 1e30 brought back to below
	// 1e13.
	EXPECT_TRUE(Box->IsPutDown() && Box->GetActorScale3D().Equals(FVector::OneVector) && Box->GetActorLocation().X < 1e13);
	EXPECT_EQ(HandsOf(Ada.OnServer).GetNumItems(Item(TEXT("Mallet"))), 1);
	ExpectOneBox("after all");
}

// The last argument of the answer is the client's time at the question. Half the time since then
// is added to the offset: 0.2 seconds turn 40000 into 40100, and 0.99 seconds turn it into 40495.
// An answer older than one second is dropped and the question is asked again.
TEST_F(MusicPlayer, AsksAgainWhenTheServersAnswerTookTooLong)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	StartMusic(Ada);
	AKRBoomBoxPlayer* const Heard = BoxOf(Ada.Own);
	UKRBoomBoxRemoteCallObject* const Calls = UKRRemoteCallObject::GetOfFirstPlayer<UKRBoomBoxRemoteCallObject>(*Ada.Client);
	FBoomBoxPlayerState State = Heard->GetState();
	const float Now = float((*Ada.Client)->GetTimeSeconds());
	for (const auto& [RoundTrip, Offset] : { std::pair(0.2f, 40100), std::pair(0.99f, 40495) })
	{
		State.mSongOffsetMS = 40000;
		Calls->Client_SyncPlayerState_Implementation(Heard, State, Now - RoundTrip);
		EXPECT_NEAR(SongOffset(Heard), Offset, 2);
	}
	State.mSongOffsetMS = 70000;
	Calls->Client_SyncPlayerState_Implementation(Heard, State, Now - 1.01f);
	// Had the late answer been taken, the offset would be above 70000.
	EXPECT_LT(SongOffset(Heard), 41000);
	Advance(0.5);
	// The server's song has only just begun, so agreement with it shows that a new answer has
	// replaced the 40 seconds made up here.
	EXPECT_NEAR(SongOffset(Heard), SongOffset(BoxOf(Ada.OnServer)), 100);
}

TEST_F(MusicPlayer, ShowsTheCoverToAllAndItsFirstPersonLooksToTheCarrierOnly)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(0, -5500, 0));
	StartMusic(Ada);
	Advance(0.5);
	// The tape's material is a dynamic instance that carries the cover, and its parent tells the
	// close-up look from the common one.
	const auto ExpectLooks = [](const AKRBoomBoxPlayer* Box, const TCHAR* TapeMaterial, bool bHidesOutlines)
	{
		const UMaterialInstanceDynamic* const Tape = Cast<UMaterialInstanceDynamic>(Box->GetMesh()->GetMaterial(0));
		ASSERT_TRUE(Tape && Tape->Parent);
		EXPECT_EQ(CoverOf(Box), TEXT("Cover_QuayDances"));
		EXPECT_EQ(Tape->Parent->GetName(), TapeMaterial);
		EXPECT_EQ(bool(Box->GetMesh()->bRenderCustomDepth), bHidesOutlines);
	};
	const AKRBoomBoxPlayer* const Own = BoxOf(Ada.Own);
	ExpectLooks(Own, TEXT("Mat_TapeCloseUp"), true);
	ExpectLooks(FindActor<AKRBoomBoxPlayer>(*Ben.Client), TEXT("Mat_Tape"), false);
	PutDownAt(Ada, FVector(300, -5000, 0));
	// The same actor must go back to the common look once nobody carries it.
	ExpectLooks(Own, TEXT("Mat_Tape"), false);
}

TEST_F(MusicPlayer, IsOutOfSightWhileItsCarrierTumbles)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(0, -5500, 0));
	Slot(Ada.OnServer, TEXT("RattleBox"));
	Advance(0.5);
	const auto ExpectInSight = [&](bool bInSight)
	{
		for (UWorld* const World : { static_cast<UWorld*>(*Ada.Client), static_cast<UWorld*>(*Ben.Client) })
		{
			EXPECT_EQ(FindActor<AKRBoomBoxPlayer>(World)->GetMesh()->IsVisible(), bInSight);
		}
	};
	ExpectInSight(true);
	Ada.OnServer->RagdollCharacter(true);
	Advance(0.5);
	ExpectInSight(false);
	// The time it takes to get up is not fixed, so the test waits for it, at most ten seconds, and
	// then gives the clients half a second to follow.
	ASSERT_TRUE(AdvanceUntil([&] { return !Ada.OnServer->IsRagdolled(); }, 10.0));
	Advance(0.5);
	ExpectInSight(true);

	Ada.OnServer->RagdollCharacter(true);
	Advance(0.5);
	// Ada is sent tumbling again, and a box put down meanwhile must show, as it no longer depends
	// on her.
	BoxOf(Ada.OnServer)->PutDown(FTransform(FVector(300, -5000, 0)));
	Advance(0.5);
	ExpectInSight(true);
}

TEST_F(MusicPlayer, GoesIntoTheBagWhenTheHandsAreFullAndStaysOnTheGroundWhenTheBagIsToo)
{
	using EButton = EBoomBoxPickupButtonState;
	FTestWorld& World = OpenCourse();
	// ExpectOneBox counts in Server, so it has to point to this world.
	Server = &World;
	AKRBoomBoxPlayer* const Box = World->SpawnActor<AKRBoomBoxPlayer>(BoxClass());
	Box->SetMode(EBoomBoxMode::Static);
	Box->mNextTape = Tape(TEXT("QuayDances"));
	Box->LoadTapeNow(Walker);
	EXPECT_EQ(Box->GetPickupButtonState(nullptr), EButton::ENoRoomForBoomBox);
	EXPECT_EQ(Box->GetPickupButtonState(Walker), EButton::EEquipBoomBox);
	// Slot is called until it fails, which means that the hands are full.
	while (Slot(Walker, TEXT("Mallet")))
	{
	}
	EXPECT_EQ(Box->GetPickupButtonState(Walker), EButton::EPickUpBoomBox);

	UKRInventoryComponent& Bag = *Walker->GetInventory();
	int32 LastFilled = INDEX_NONE;
	for (int32 Index = Bag.FindEmptyIndex(); Index != INDEX_NONE; Index = Bag.FindEmptyIndex())
	{
		// The assertion also keeps the loop from running forever, as a slot that stays empty would
		// be found again and again.
		ASSERT_EQ(Bag.AddStackToIndex(Index, FInventoryStack(1, Item(TEXT("Mallet")))), 1);
		LastFilled = Index;
	}
	EXPECT_EQ(Box->GetPickupButtonState(Walker), EButton::ENoRoomForBoomBox);
	Walker->PickUpBoomBox(Box);
	EXPECT_TRUE(IsValid(Box) && Box->IsPutDown());

	Bag.RemoveAllFromIndex(LastFilled);
	Walker->PickUpBoomBox(Box);
	// In the bag the box is a mere item: the actor is gone, and its tape lives on in the item
	// state, in the one slot that was freed.
	EXPECT_FALSE(IsValid(Box));
	ExpectOneBox("in the bag");
	const FKRBoomBoxItemState* const Kept = Bag.GetStackFromIndex(LastFilled).Item.ItemState.GetValueAs<FKRBoomBoxItemState>();
	ASSERT_TRUE(Kept);
	EXPECT_EQ(Kept->CurrentTape, Tape(TEXT("QuayDances")));
}
