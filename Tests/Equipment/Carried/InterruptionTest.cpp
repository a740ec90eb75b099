// Whatever a player's body has been through, his keys do afterwards what they do for a fresh player, and all machines see the same body.

#include "Belts.h"
#include "Buildables/KRBuildableLadder.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildablePipeHyper.h"
#include "Buildables/KRBuildablePortal.h"
#include "Buildables/KRBuildablePortalSatellite.h"
#include "Buildables/KRBuildableWire.h"
#include "Character/KRLadderComponent.h"
#include "Components/CapsuleComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Containers/StringConv.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRChainsaw.h"
#include "Equipment/KREquipmentZipline.h"
#include "Equipment/KRHookshot.h"
#include "EnhancedInputComponent.h"
#include "FindActor.h"
#include "Gear.h"
#include "InputMappingContext.h"
#include "OneCore.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Player/KREmote.h"
#include "Player/KRPlayerState.h"
#include "PowerGrid.h"
#include "SeedOf.h"
#include "SetValue.h"
#include "SlateFixture.h"
#include "UI/KRInteractWidget.h"
#include "UObject/UObjectIterator.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

#include <algorithm>
#include <functional>
#include <map>

namespace
{
	/** What a player can do, and what the machines see of him. */
	using FCondition = std::map<std::string, std::string>;

	std::string Describe(const FString& Text) { return TCHAR_TO_UTF8(*Text); }
	// Truth values end up here as well and read as 1 or 0, which is what the last test compares
	// with.
	std::string Describe(int32 Value) { return std::to_string(Value); }

	/** Lists what differs from a fresh player. */
	std::string Compare(const FCondition& Fresh, const FCondition& Now)
	{
		std::string Differences;
		// Goes through the fresh entries only, so an entry that exists just in the later condition
		// is not reported. An entry that has vanished counts as missing, for example when a
		// machine no longer knows the body.
		for (const auto& [Name, Value] : Fresh)
		{
			const auto Found = Now.find(Name);
			const std::string Other = Found == Now.end() ? "missing" : Found->second;
			Differences += Other == Value ? "" : "\n    " + Name + ": " + Other + " instead of " + Value;
		}
		return Differences;
	}
}

// Declared ahead because an activity points to a method of the fixture, while the fixture holds
// the table of activities.
class Interruptions;

/** Something that a player's body can be busy with, or that can happen to it. */
struct FActivity
{
	const TCHAR* Name;
	// A pointer to a method, so that one static table serves every test: it is called on the
	// fixture of the running test.
	void (Interruptions::*Begin)();
	/** The movement mode that it brings, if it has one of its own. */
	EMovementMode Mode = MOVE_None;
	// Counts only together with MOVE_Custom.
	ECustomMovementMode CustomMode = ECustomMovementMode::CMM_None;
};

// Lets Ada begin activities that break into each other, brings her body back to rest with
// ComeHome, and describes the result as text that can be compared. Bob is the second machine that
// watches. Ada.OnServer and Ada.Own point to bodies that a respawn or a new connection replaces,
// so whatever does that must call FindBodies before anyone uses them again. FSlateScope is the
// first base, so it is set up before the worlds of the gear fixture and outlives them.
class Interruptions : public FSlateScope, public FGearFixture
{
public:
	const FVector Home = FVector(0, -9000, 0);
	// From their points the tube runs 9000 and the wire 12000 along X, on lines that are 2000
	// apart in Y. Keep that room free when a site is moved.
	const FVector Ladder = FVector(2000, -12000, 0), Tube = FVector(-8000, -14000, 0), Line = FVector(-9000, -16000, 0), Yard = FVector(6000, -9000, 0),
				  Gate = FVector(6000, -14000, 0), Workshop = FVector(-3000, -9000, 0), Pool = FVector(1000, 8000, -300);

	void SetUp() override
	{
		Ada = Enter(TEXT("Ada"), Home);
		Bob = Enter(TEXT("Bob"), Home - FVector(800, 0, 0));
		// Fly depends on this permission.
		Ada.OnServer->GetControllingPlayerState()->SetFlightMode(true);
		// Death must not cost him his gear, since the comparison lists his tools and NoteKeys
		// needs the trolley in his hands.
		Ada.OnServer->GetControllingPlayerState()->SetKeepInventory(EPlayerKeepInventoryMode::Keep_Everything);
		Wear<AKREquipment>(Ada, TEXT("WireTrolley"));
		Wear<AKREquipment>(Ada, TEXT("ThistleSail"));

		PutRides();
	}

	/** Builds what carries players and what opens a window, as far as it is missing. */
	void PutRides()
	{
		// Looks for each kind first, so the call can be repeated: SetUp runs it at the start, and
		// LoseRides after it has destroyed everything.
		if (!FindActor<AKRBuildableLadder>(*Server))
		{
			SpawnBuilding<AKRBuildableLadder>(*Server, TEXT("Buildables/Build_Ladder"), Ladder, [](AKRBuildableLadder& Built) { Built.SetNumSegments(10); });
		}
		if (!FindActor<AKRBuildablePipeHyper>(*Server))
		{
			SpawnBuilding<AKRBuildablePipeHyper>(*Server, TEXT("Pipes/Build_Tube"), Tube + FVector(0, 0, 200),
				[](AKRBuildablePipeHyper& Built) { *Built.GetMutableSplinePointData() = MakeStraightSpline(FVector(9000, 0, 0)); });
		}
		// The wire stands for its two poles as well. Whoever removes the wire must remove the
		// poles too, or a second pair is built in the same places.
		if (!FindActor<AKRBuildableWire>(*Server))
		{
			Wire(SpawnPole(*Server, Line), SpawnPole(*Server, Line + FVector(12000, 0, 0)));
		}
		// The portal alone decides about both gates, so they have to be removed together.
		if (!FindActor<AKRBuildablePortal>(*Server))
		{
			SpawnBuilding<AKRBuildablePortal>(*Server, TEXT("Travel/Build_MistGate"), Gate);
			SpawnBuilding<AKRBuildablePortalSatellite>(*Server, TEXT("Travel/Build_FarGate"), Gate - FVector(0, 4000, 0));
		}
		if (!FindActor<AKRWheeledVehicle>(*Server))
		{
			(*Server)->SpawnActor<AKRWheeledVehicle>(LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), FTransform(Yard + FVector(0, 0, 20)));
		}
		if (!FindActor<AKRBuildableManufacturer>(*Server))
		{
			SpawnBuilding(*Server, TEXT("Machines/Build_Roller"), Workshop);
		}
		Advance(1.0);
	}

	FTestKeys Keys() { return KeysOf(Ada); }
	// Presses a key that stays down after the activity has returned, and remembers it for
	// ReleaseAll. If two activities hold the same key, as sprinting and climbing do with W, it is
	// noted once and released once.
	void Hold(const FKey& Key)
	{
		HeldKeys.AddUnique(Key);
		Keys().Press(Key);
	}
	void ReleaseAll()
	{
		for (const FKey& Key : HeldKeys)
		{
			Keys().Release(Key);
		}
		HeldKeys.Reset();
		Advance(0.3);
	}
	/** Puts the player somewhere, and lets him look at a point. Returns false if something carries him. */
	bool GoTo(const FVector& Feet, const FVector& Point)
	{
		// Most callers ignore the result and press their keys from wherever he is then, which is
		// an interruption worth testing too.
		if (Ada.OnServer->GetDrivenVehicle() || Ada.OnServer->IsInPortal())
		{
			return false;
		}
		MoveTo(Ada, Feet);
		LookAt(Ada, Point);
		return true;
	}

	/** Gives the player a piece of gear in place of what he has on his back. */
	void PutOnBack(const FString& Name)
	{
		UKRInventoryComponentEquipment* const Back = Ada.OnServer->GetEquipmentSlot(EEquipmentSlot::ES_BACK);
		FInventoryStack Worn;
		// Does nothing if he wears the right piece already, so that ComeHome does not swap the
		// sail for another one in every round.
		if (!Back->GetStackFromIndex(0, Worn) || Worn.Item.ItemClass != Gear(Name))
		{
			Back->RemoveAllFromIndex(0);
			Slot(Ada.OnServer, FInventoryStack(1, Gear(Name)));
			Advance(0.5);
		}
	}

	// --- The activities. Each begins as far as the player can begin it at the moment. ---

	void Stand() { Advance(0.2); }
	void Sprint()
	{
		// The keys are still down when the method returns, so the next activity catches him in
		// full run.
		Hold(EKeys::W);
		Hold(EKeys::LeftShift);
		Advance(0.5);
	}
	void Crouch()
	{
		Hold(EKeys::C);
		Advance(0.3);
	}
	void Jump()
	{
		Hold(EKeys::SpaceBar);
		// Short enough that he is still in the air when the next activity begins.
		Advance(0.1);
	}
	void Slide()
	{
		// The half second in Sprint gives him speed before C goes down; without it he would merely
		// crouch.
		Sprint();
		Crouch();
	}
	void Climb()
	{
		GoTo(Ladder - FVector(60, 0, 0), Ladder + FVector(0, 0, 160));
		Hold(EKeys::W);
		Advance(0.7);
	}
	void RideTube()
	{
		Ada.OnServer->GetKRMovementComponent()->EnterPipeHyperDirect(FindActor<AKRBuildablePipeHyper>(*Server)->GetConnection0(), 1.f);
		Advance(0.3);
	}
	void RideWire()
	{
		// He looks up along the wire, 600 up for 500 ahead. The trolley in his hands takes hold
		// while the button is down.
		GoTo(Line + FVector(400, 0, 0), Line + FVector(900, 0, 600));
		Hold(EKeys::LeftMouseButton);
		Advance(0.5);
	}
	void Swim()
	{
		GoTo(Pool, Pool + FVector(500, 0, 0));
		Advance(0.2);
	}
	void Sail()
	{
		GoTo(Home + FVector(0, 0, 9000), Home + FVector(5000, 0, 9000));
		// He falls for a second first, so that the key is pressed in mid-air. Right after Hover he
		// still wears the harness, and then no sail opens.
		Advance(1.0);
		Tap(Ada, EKeys::SpaceBar);
	}
	void Hover()
	{
		// The pointer is weak and turns invalid when LoseRides destroys the mast or the server's
		// world is closed. Then a new source is wired to a pole that PutRides has built.
		if (!Source.IsValid())
		{
			const AActor* const Mast = FindActor<AKRBuildablePowerPole>(*Server);
			Source = SpawnPowerSource(*Server, Mast->GetActorLocation() + FVector(0, 1500, 0), 100.f);
			Wire(Source.Get(), Mast);
		}
		PutOnBack(TEXT("LodeHarness"));
		GoTo(Source->GetActorLocation() + FVector(300, 0, 0), Source->GetActorLocation() + FVector(9000, 0, 0));
		Hold(EKeys::SpaceBar);
		Advance(1.0);
	}
	// Does not wait, so that the next activity interrupts the emote at its beginning.
	void Wave() { Ada.Own->PlayEmote(LoadContentClass(TEXT("Player/Emote_Wave"))); }
	void Fly()
	{
		// The double press is a switch: ComeHome calls this method again to end the flight.
		Keys().Tap(EKeys::SpaceBar);
		Keys().Tap(EKeys::SpaceBar);
		Advance(0.3);
	}
	void Drive()
	{
		FindActor<AKRWheeledVehicle>(*Server)->DriverEnter(Ada.OnServer);
		Advance(0.5);
	}
	void FallOver()
	{
		Ada.OnServer->RagdollCharacter(true);
		Advance(0.5);
	}
	void TravelByGate()
	{
		Ada.OnServer->StartPortal(FindActor<AKRBuildablePortal>(*Server), FindActor<AKRBuildablePortalSatellite>(*Server));
		Advance(0.3);
	}
	void ReachForWires()
	{
		Hold(EKeys::LeftMouseButton);
		Advance(0.2);
	}
	void TakeGun() { Tap(Ada, EKeys::B); }
	void TakePhotos() { Tap(Ada, EKeys::P); }
	void OpenWheel()
	{
		Hold(EKeys::J);
		Advance(0.2);
	}
	void Die()
	{
		CastChecked<AKRPlayerController>(Ada.Client->GetPlayer())->Suicide();
		Advance(0.5);
	}
	void Respawn()
	{
		Die();
		Tap(Ada, EKeys::RightMouseButton);
		Advance(2.0);
		// The respawn may have given him another body, so the pointers are taken anew.
		FindBodies();
	}
	void OpenWindow()
	{
		// In a vehicle this key makes him get out, as ComeHome uses it, so it is pressed only if
		// he could be put in front of the machine.
		if (GoTo(Workshop - FVector(280, 0, 0), Workshop + FVector(0, 0, 80)))
		{
			Tap(Ada, EKeys::E);
			Advance(0.3);
		}
	}
	void LoseRides()
	{
		// The things vanish while he may still be riding them, and that is the interruption. They
		// are built again at once because later activities look for them without a check for null.
		for (UClass* const Class : { AKRBuildableLadder::StaticClass(), AKRBuildablePipeHyper::StaticClass(), AKRBuildableWire::StaticClass(),
				 AKRBuildablePowerPole::StaticClass(), AKRBuildablePortal::StaticClass(), AKRBuildablePortalSatellite::StaticClass(),
				 AKRWheeledVehicle::StaticClass(), AKRBuildableManufacturer::StaticClass() })
		{
			for (TActorIterator<AActor> It(*Server, Class); It; ++It)
			{
				It->Destroy();
			}
		}
		Advance(0.5);
		PutRides();
	}
	void LeaveAndReturn()
	{
		// The keys went down on a client that is about to close. If they stayed in the list,
		// ReleaseAll would release them on the next client, where nobody has pressed them.
		HeldKeys.Reset();
		CloseWorld(*Ada.Client);
		Advance(0.5);
		Return();
	}
	void CrashAndReturn()
	{
		HeldKeys.Reset();
		// With every packet lost, the server hears no farewell, and he returns without a pause.
		// LeaveAndReturn differs in both: its farewell arrives, and the server has half a second
		// to deal with it.
		NetSockets::SetLocalConditions({ .Loss = 1.0 });
		CloseWorld(*Ada.Client);
		NetSockets::SetLocalConditions({});
		Return();
	}
	void SeeServerRestart()
	{
		HeldKeys.Reset();
		CloseWorld(*Ada.Client);
		CloseWorld(*Bob.Client);
		RestartServer();
		// Bob comes back first, so that he is already watching when Ada returns.
		Bob = Enter(TEXT("Bob"), Home - FVector(800, 0, 0));
		Return();
	}
	void Return()
	{
		// Joins by name alone, without the place that Enter takes, so that the test sees where and
		// how the server has kept his body.
		Ada.Client = &OpenClient(*Server, TEXT("?Name=Ada"));
		Advance(0.5);
		FindBodies();
	}

	// Each entry serves as the first activity of one test and as the second one in all of them,
	// which makes 27 times 27 pairs. An entry with a mode is also checked by
	// HaveAnActivityForEachMovementMode. A new entry needs a name of its own, since the names
	// become test names.
	inline static const FActivity Activities[] = {
		{ TEXT("stands"), &Interruptions::Stand, MOVE_Walking },
		{ TEXT("sprints"), &Interruptions::Sprint },
		{ TEXT("crouches"), &Interruptions::Crouch },
		{ TEXT("jumps"), &Interruptions::Jump, MOVE_Falling },
		{ TEXT("slides"), &Interruptions::Slide },
		{ TEXT("climbs"), &Interruptions::Climb, MOVE_Custom, ECustomMovementMode::CMM_Ladder },
		{ TEXT("rides a tube"), &Interruptions::RideTube, MOVE_Custom, ECustomMovementMode::CMM_PipeHyper },
		{ TEXT("rides a wire"), &Interruptions::RideWire, MOVE_Custom, ECustomMovementMode::CMM_Zipline },
		{ TEXT("swims"), &Interruptions::Swim, MOVE_Swimming },
		{ TEXT("sails"), &Interruptions::Sail, MOVE_Custom, ECustomMovementMode::CMM_Parachute },
		{ TEXT("hovers"), &Interruptions::Hover, MOVE_Custom, ECustomMovementMode::CMM_Hover },
		{ TEXT("flies"), &Interruptions::Fly, MOVE_Flying },
		{ TEXT("drives"), &Interruptions::Drive },
		{ TEXT("falls over"), &Interruptions::FallOver },
		{ TEXT("travels by gate"), &Interruptions::TravelByGate },
		{ TEXT("reaches for wires"), &Interruptions::ReachForWires },
		{ TEXT("holds the gun"), &Interruptions::TakeGun },
		{ TEXT("takes photos"), &Interruptions::TakePhotos },
		{ TEXT("opens the wheel"), &Interruptions::OpenWheel },
		{ TEXT("waves"), &Interruptions::Wave },
		{ TEXT("dies"), &Interruptions::Die },
		{ TEXT("respawns"), &Interruptions::Respawn },
		{ TEXT("opens a window"), &Interruptions::OpenWindow },
		{ TEXT("loses his ride"), &Interruptions::LoseRides },
		{ TEXT("leaves and returns"), &Interruptions::LeaveAndReturn },
		{ TEXT("crashes and returns"), &Interruptions::CrashAndReturn },
		{ TEXT("sees the server restart"), &Interruptions::SeeServerRestart },
	};

	// --- The end of everything ---

	void FindBodies()
	{
		Ada.OnServer = FindBody(FindServerPlayer());
		Ada.Own = FindBody(Ada.Client->GetPlayer());
	}
	static AKRCharacterPlayer* FindBody(APlayerController* Player)
	{
		// Asks for the character and not for the pawn, because FindBodies also runs while he
		// drives. Both casts stop the test if there is nothing to find, so callers wait for the
		// connection first.
		return CastChecked<AKRCharacterPlayer>(CastChecked<AKRPlayerController>(Player)->GetControlledCharacter());
	}
	APlayerController* FindServerPlayer() const
	{
		for (TActorIterator<APlayerController> It(*Server); It; ++It)
		{
			// A controller may not have its player state yet, hence the check before the name is
			// read.
			if (It->PlayerState && It->PlayerState->GetPlayerName() == TEXT("Ada"))
			{
				return *It;
			}
		}
		return nullptr;
	}

	void EndPhotoMode()
	{
		// The key is a switch, so pressing it outside the photo mode would turn the mode on.
		if (CastChecked<AKRPlayerController>(Ada.Client->GetPlayer())->GetIsPhotoMode())
		{
			Tap(Ada, EKeys::P);
		}
	}

	/** Ends what the player is busy with, as he would, and lets him stand at home. */
	void ComeHome()
	{
		// The order matters. Held keys go first, or they would act on every later step. The
		// harness comes off next, and he is revived before the wait, since the steps after it need
		// a living player who can use his keys.
		ReleaseAll();
		PutOnBack(TEXT("ThistleSail"));
		AKRPlayerController* const Player = CastChecked<AKRPlayerController>(Ada.Client->GetPlayer());
		Ada.OnServer->RevivePlayerWithFullHealth();
		EndPhotoMode();
		if (Ada.OnServer->GetDrivenVehicle())
		{
			Tap(Ada, EKeys::E);
		}
		// Getting up and the trip through the gate take their own time, so this waits up to 40
		// seconds and looks every tenth of a second.
		EXPECT_TRUE(AdvanceUntil([&] { return !Ada.OnServer->IsRagdolled() && !Ada.OnServer->IsInPortal() && !Ada.OnServer->GetDrivenVehicle(); }, 40, 0.1f));
		Advance(0.5);
		if (Player->GetGameUI()->HasActiveInteractWidget())
		{
			Player->GetGameUI()->PopAllWidgets();
			Advance(0.3);
		}
		EndPhotoMode(); // In a portal, its key does nothing.
		if (Ada.OnServer->HasHolsteredEquipment())
		{
			Tap(Ada, EKeys::H); // Whoever has left during the photo mode comes back with empty hands.
		}
		// After a portal, the first press opens the menu for buildings.
		for (int32 Press = 0; Press < 2 && Ada.Own->IsBuildGunEquipped(); ++Press)
		{
			Tap(Ada, EKeys::B);
		}
		if (Ada.OnServer->CheatToggleFlyModeIsActive())
		{
			Fly();
		}
		// Whoever was fast falls over once more, or dies of it.
		const auto IsAtRest = [&] { return !Ada.OnServer->IsRagdolled() && !Ada.Own->IsRagdolled() && Ada.OnServer->GetVelocity().IsNearlyZero(1); };
		// Runs at least once and at most three times. A further round follows only if he is limp
		// or still moving after the one before.
		for (int32 Round = 0; Round < 3 && (Round == 0 || !IsAtRest()); ++Round)
		{
			MoveTo(Ada, Home);
			// He faces the same way each time, so W leads him over the same ground and the speeds
			// can be compared.
			Player->SetControlRotation(FRotator::ZeroRotator);
			Advance(1.0);
			if (!Ada.OnServer->IsAliveAndWell())
			{
				Ada.OnServer->RevivePlayerWithFullHealth();
				Advance(2.0); // A watcher who stands far away hears of it a little later.
			}
			EXPECT_TRUE(AdvanceUntil(IsAtRest, 20, 0.1f));
		}
		// The last round may have let him slide or fall away from the spot, and NoteBody accepts
		// no more than 10 units of distance.
		MoveTo(Ada, Home);
		Advance(1.0); // A watcher who looks away hears of it up to a second later.
	}

	/** Notes what one machine knows of the player's body. */
	void NoteBody(FCondition& Condition, const std::string& Machine, UWorld* World)
	{
		const AKRCharacterPlayer* Body = nullptr;
		for (TActorIterator<AKRCharacterPlayer> It(World); It; ++It)
		{
			// Keeps the earlier find when an actor does not match. If several bodies bear the
			// name, the last one counts.
			Body = It->GetPlayerState() && It->GetPlayerState()->GetPlayerName() == TEXT("Ada") ? *It : Body;
		}
		const auto Note = [&](const char* Name, auto Value) { Condition[Machine + ", " + Name] = Describe(Value); };
		// Noted before the return, so a machine without the body yields this entry alone, and
		// Compare calls all its others missing.
		Note("has the body", Body != nullptr);
		if (!Body)
		{
			return;
		}
		const USkeletalMeshComponent* const Mesh = Body->GetMesh3P();
		const UCapsuleComponent* const Capsule = Body->GetCapsuleComponent();
		// The position of an actor is the middle of its capsule, which stands 98 above the feet of
		// a standing player.
		Note("is at home", FVector::Dist(Body->GetActorLocation(), Home + FVector(0, 0, 98)) < 10);
		Note("is upright", Body->GetActorUpVector().Z > 0.99);
		// Finds a mesh that stayed where he once lay limp, although the capsule has moved on.
		Note("mesh is in place", FVector::Dist(Mesh->GetComponentLocation(), Body->GetActorLocation()) < 120);
		Note("mesh hangs on the capsule", Mesh->GetAttachParent() == Capsule);
		Note("mesh has bodies", !Mesh->Bodies.IsEmpty());
		Note("mesh simulates", Mesh->IsSimulatingPhysics());
		Note("capsule collides", Capsule->GetCollisionEnabled() == ECollisionEnabled::QueryAndPhysics && Body->GetActorEnableCollision());
		Note("capsule height", int32(Capsule->GetScaledCapsuleHalfHeight()));
		Note("is carried", Body->GetAttachParentActor() != nullptr || Body->GetDrivenVehicle());
		Note("is hidden", Body->IsHidden());
		Note("is limp", Body->IsRagdolled());
		Note("is alive", Body->IsAliveAndWell());
		Note("movement mode", int32(Body->GetCharacterMovement()->MovementMode));
		Note("is online", Body->IsPlayerOnline());
		TArray<FString> Tools;
		for (const AKREquipment* const Tool : Body->GetActiveEquipments())
		{
			if (Tool && !Tool->IsA<AKRBuildGun>())
			{
				// Adds the state to the class name, so that a tool which is put away or hidden on
				// just one machine shows up as a difference.
				Tools.Add(Tool->GetClass()->GetName() + (Tool->IsEquipped() ? TEXT("") : TEXT(" (away)")) + (Tool->IsHidden() ? TEXT(" (hidden)") : TEXT("")));
			}
		}
		// The order of the tools may differ from machine to machine and must not count as a
		// difference.
		Tools.Sort();
		Note("tools", FString::Join(Tools, TEXT(" ")));
	}

	/** Notes what the player's own machine makes of his input. */
	void NoteInput(FCondition& Condition)
	{
		AKRPlayerController* const Player = CastChecked<AKRPlayerController>(Ada.Client->GetPlayer());
		const AKRCharacterPlayer& Body = *Ada.Own;
		const FDisabledInputGate Gate = Player->GetDisabledInputGate();
		const auto Note = [&](const char* Name, auto Value) { Condition[Name] = Describe(Value); };
		// One closed gate in the group is enough, so a report names the group and not the single
		// key.
		Note("gate for tools", Gate.mBuildGun || Gate.mDismantle || Gate.mHotbar || Gate.mResourceScanner);
		Note("gate for the rest", Gate.mJump || Gate.mCrouch || Gate.mUse || Gate.mInventory || Gate.mFlashLight || Gate.mChat || Gate.mPhotoMode);
		Note("has a window", Player->GetGameUI()->HasActiveInteractWidget());
		Note("ignores movement", Player->IsMoveInputIgnored());
		Note("ignores looking", Player->IsLookInputIgnored());
		// Packs both modes into one number: mode 1 on its way to mode 2 gives 12. A camera that is
		// stuck between two modes therefore differs from one that has arrived.
		Note("camera", int32(Body.GetCameraMode()) * 10 + int32(Body.GetTargetCameraMode()));
		const UKRCharacterMovementComponent& Movement = *Body.GetKRMovementComponent();
		Note("holds Shift", Movement.GetWantsToSprint());
		Note("holds C", Movement.bWantsToCrouch || Body.bIsCrouched);
		Note("holds Space", Movement.mIsPressingJump || Body.bPressedJump);
		// This one is asked on the server, unlike the rest, because a button that is stuck there
		// keeps the trolley grabbing.
		const AKREquipmentZipline* const Trolley = Cast<AKREquipmentZipline>(HeldBy(Ada.OnServer));
		Note("holds the trolley", Trolley != nullptr);
		Note("holds the button", Trolley && Trolley->GetWantToGrab());
		// The number reveals handlers that were bound twice, which would answer one press two
		// times, and handlers that were lost.
		Note("handlers", CastChecked<UEnhancedInputComponent>(Body.InputComponent)->GetActionEventBindings().Num());
		Note("contexts", FString::Join(GetBoundContexts(), TEXT(" ")));
	}

	TArray<FString> GetBoundContexts()
	{
		TArray<FString> Names;
		// Goes through all loaded contexts and asks about each one. They come in no fixed order,
		// hence the sorting below.
		for (TObjectIterator<UInputMappingContext> It; It; ++It)
		{
			if (Keys().GetSubsystem().HasMappingContext(*It))
			{
				Names.Add(It->GetName());
			}
		}
		Names.Sort();
		return Names;
	}

	/** Returns what decides about the player's keys at this moment, and the contexts that are bound. */
	std::pair<std::string, std::string> DescribeKeys()
	{
		const AKRPlayerController* const Player = CastChecked<AKRPlayerController>(Ada.Client->GetPlayer());
		const AKRCharacterPlayer& Body = *Ada.Own;
		bool Disables[3] = {};
		for (UKRInteractWidget* const Window : Player->GetGameUI()->GetOpenInteractWidgets())
		{
			// One open window is enough to take a group of keys away, whatever the others allow.
			Disables[0] |= Window->mDisablePlayerActions;
			Disables[1] |= Window->mDisableBuildGunActions;
			Disables[2] |= Window->mDisablePlayerEquipmentManagement;
		}
		std::string Situation;
		// The calls below run in a fixed order, so equal situations give equal text, which serves
		// as a key in the map of the random test. A player with the gun in a plain window reads
		// "window gun ".
		const auto Add = [&](const char* Name, bool bIsSo) { Situation += bIsSo ? std::string(Name) + " " : ""; };
		Add("window", !Player->GetGameUI()->GetOpenInteractWidgets().IsEmpty());
		Add("actions-off", Disables[0]);
		Add("gun-off", Disables[1]);
		Add("tools-off", Disables[2]);
		Add("still", Player->IsMoveInputIgnored());
		Add("photos", Player->GetIsPhotoMode());
		Add("limp", Body.IsRagdolled());
		Add("dead", !Body.IsAliveAndWell());
		Add("travels", ValueOf<FKRPlayerPortalData>(Ada.Own, TEXT("mPortalData")).Valid);
		Add("drives", Body.GetDrivenVehicle() != nullptr);
		Add("gun", Body.IsBuildGunEquipped());
		Add("builds", Body.IsBuildGunEquipped() && Body.GetBuildGun()->IsInState(EBuildGunState::BGS_BUILD));
		for (const AKREquipment* const Tool : Body.GetActiveEquipments())
		{
			Add("trolley", Tool && Tool->IsA<AKREquipmentZipline>() && Tool->IsEquipped());
		}
		return { Situation, Describe(FString::Join(GetBoundContexts(), TEXT(" "))) };
	}

	/** Notes what the player's keys do. */
	void NoteKeys(FCondition& Condition)
	{
		const AKRCharacterPlayer& Body = *Ada.Own;
		const auto Note = [&](const char* Name, auto Value) { Condition[Name] = Describe(Value); };
		// Rounds to the nearest 50 so that small variations do not count: 512 becomes 500, and 530
		// becomes 550.
		const auto GetSpeed = [&] { return FMath::RoundToInt(Ada.OnServer->GetVelocity().Size2D() / 50) * 50; };
		Note("speed without keys", GetSpeed());
		// The keys are pressed directly and not through Hold, so each one has to be released here.
		// The method expects a player who stands still with the trolley in his hands, and it
		// leaves him that way.
		Keys().Press(EKeys::W);
		Advance(0.5);
		Note("speed with W", GetSpeed());
		Keys().Press(EKeys::LeftShift);
		Advance(0.5);
		Note("speed with Shift", GetSpeed());
		Keys().Release(EKeys::LeftShift);
		Advance(0.5);
		Note("speed after Shift", GetSpeed());
		Keys().Release(EKeys::W);
		Advance(0.3);
		Keys().Press(EKeys::C);
		Advance(0.2);
		Note("C crouches", Ada.OnServer->bIsCrouched && Body.bIsCrouched);
		Keys().Release(EKeys::C);
		Advance(0.3);
		Note("C rises", !Ada.OnServer->bIsCrouched && !Body.bIsCrouched);
		Keys().Press(EKeys::SpaceBar);
		Advance(0.1);
		Note("Space jumps", Ada.OnServer->GetCharacterMovement()->IsFalling());
		Keys().Release(EKeys::SpaceBar);
		// He has to land before the next keys are tried.
		Advance(1.0);
		Tap(Ada, EKeys::B);
		Note("B takes the gun", Body.IsBuildGunEquipped());
		Tap(Ada, EKeys::B);
		Note("B puts it away", !Body.IsBuildGunEquipped());
		Tap(Ada, EKeys::H);
		Note("H empties the hands", !HeldBy(Ada.OnServer));
		Tap(Ada, EKeys::H);
		Note("H fills them", HeldBy(Ada.OnServer) != nullptr);
		Keys().Press(EKeys::LeftMouseButton);
		Advance(0.2);
		Note("the button works", Own<AKREquipmentZipline>(Ada, EEquipmentSlot::ES_ARMS)->GetWantToGrab());
		Keys().Release(EKeys::LeftMouseButton);
		Advance(0.2);
		Note("the button rests", !Own<AKREquipmentZipline>(Ada, EEquipmentSlot::ES_ARMS)->GetWantToGrab());
	}

	// Asks four machines about the body. The late watcher has joined after the events, so he knows
	// only what the server tells a newcomer, while the others have seen each step.
	FCondition Examine(UWorld* LateWatcher)
	{
		FCondition Condition;
		NoteBody(Condition, "server", *Server);
		NoteBody(Condition, "owner", *Ada.Client);
		NoteBody(Condition, "watcher", *Bob.Client);
		NoteBody(Condition, "late watcher", LateWatcher);
		NoteInput(Condition);
		return Condition;
	}

	FPlayer Ada, Bob;
	TArray<FKey> HeldKeys;
	/** Feeds the harness that hovers. A restart makes it a plain mast. */
	TWeakObjectPtr<AActor> Source;
};

class EachInterruption : public Interruptions, public testing::WithParamInterface<FActivity>
{};

TEST_P(EachInterruption, LeavesThePlayerAsFreshAsHeWas)
{
	FTestWorld* Late = &OpenClient(*Server, TEXT("?Name=Cid"));
	ComeHome();
	const FCondition Fresh = Examine(*Late);
	FCondition FreshKeys, Keys;
	// The keys are tried once before all pairs and once after them, because that takes far longer
	// than a look at the condition.
	NoteKeys(FreshKeys);
	for (const FActivity& Second : Activities)
	{
		// The newcomer of the last round has seen too much by now. A new one joins after the next
		// two activities.
		CloseWorld(*Late);
		// The line is slow and loses one packet in twenty while both activities begin, with no
		// pause for recovery between them. It is perfect again before he comes home, so what still
		// differs then is there to stay.
		NetSockets::SetLocalConditions({ .Delay = 0.04, .Jitter = 0.03, .Loss = 0.05, .Seed = SeedOf(1) });
		(this->*GetParam().Begin)();
		(this->*Second.Begin)();
		NetSockets::SetLocalConditions(FNetLineConditions());
		Late = &OpenClient(*Server, TEXT("?Name=Cid"));
		ComeHome();
		const std::string Differences = Compare(Fresh, Examine(*Late));
		// Stops at the first difference, since a damaged player would carry it into every
		// following pair and hide which one caused it.
		ASSERT_TRUE(Differences.empty()) << "He " << Describe(GetParam().Name) << ", and then " << Describe(Second.Name) << ":" << Differences;
	}
	NoteKeys(Keys);
	EXPECT_EQ(Compare(FreshKeys, Keys), "");
}

// Test names may not contain spaces, so "rides a tube" becomes "rides_a_tube".
INSTANTIATE_TEST_SUITE_P(Of, EachInterruption, testing::ValuesIn(Interruptions::Activities),
	[](const auto& Info) { return Describe(FString(Info.param.Name).Replace(TEXT(" "), TEXT("_"))); });

TEST_F(Interruptions, HaveAnActivityForEachMovementMode)
{
	// Nothing brings the first two to a player by his own doing, and the last one is the end of hovering.
	const ECustomMovementMode Others[] = { ECustomMovementMode::CMM_None, ECustomMovementMode::CMM_Cinematic, ECustomMovementMode::CMM_HoverSlowFall };
	for (const FActivity& Activity : Activities)
	{
		if (Activity.Mode != MOVE_None)
		{
			(this->*Activity.Begin)();
			EXPECT_EQ(Ada.OnServer->GetCharacterMovement()->MovementMode, Activity.Mode) << Describe(Activity.Name);
			EXPECT_TRUE(Activity.Mode != MOVE_Custom || Ada.OnServer->GetKRMovementComponent()->IsInCustomMode(Activity.CustomMode)) << Describe(Activity.Name);
			ComeHome();
		}
	}
	const UEnum* const Modes = StaticEnum<ECustomMovementMode>();
	// The last entry of the enum is the maximum that the engine adds, and not a mode.
	for (int32 Index = 0; Index < Modes->NumEnums() - 1; ++Index)
	{
		const ECustomMovementMode Mode = ECustomMovementMode(Modes->GetValueByIndex(Index));
		const auto Brings = [Mode](const FActivity& Activity) { return Activity.Mode == MOVE_Custom && Activity.CustomMode == Mode; };
		// A mode that is added to the enum fails here until it gets an activity or a place among
		// the others.
		EXPECT_TRUE(std::ranges::any_of(Activities, Brings) || std::ranges::find(Others, Mode) != std::end(Others))
			<< Describe(Modes->GetNameStringByIndex(Index)) << " has no activity in this test.";
	}
}

TEST_F(Interruptions, LeaveNoLimpOrDeadPlayerAtAWheel)
{
	AKRWheeledVehicle* const Vehicle = FindActor<AKRWheeledVehicle>(*Server);
	FallOver();
	EXPECT_FALSE(Vehicle->DriverEnter(Ada.OnServer));
	ComeHome();
	ASSERT_TRUE(Vehicle->DriverEnter(Ada.OnServer));
	Advance(0.5);
	Die();
	// Death must have emptied the seat, and the vehicle must refuse the dead as it refused the
	// limp.
	EXPECT_FALSE(Vehicle->GetDriver() || Vehicle->DriverEnter(Ada.OnServer));
	for (UWorld* const World : { Server->Get(), Ada.Client->Get(), Bob.Client->Get() })
	{
		const AKRCharacterPlayer* const Body = FHandsFixture::FindBody(World, TEXT("Ada"));
		EXPECT_FALSE(Body->GetAttachParentActor());
		EXPECT_TRUE(Body->GetMesh3P()->IsSimulatingPhysics());
		// The limp body is simulated on each machine by itself, so the places may differ a little,
		// but not by the length of a ride.
		EXPECT_LT(FVector::Dist(Body->GetMesh3P()->GetComponentLocation(), Ada.OnServer->GetMesh3P()->GetComponentLocation()), 150);
	}
}

TEST_F(Interruptions, FarAboveTheGroundCostAnAbsentPlayerNeitherHisLifeNorHisTools)
{
	// He is thousands of units up when the server goes down, so the fall takes place while nobody
	// plays him.
	Sail();
	CloseWorld(*Ada.Client);
	CloseWorld(*Bob.Client);
	RestartServer();
	Advance(10.0); // His body falls to the ground.
	Return();
	EXPECT_TRUE(Ada.OnServer->IsAliveAndWell());
	EXPECT_LT(Ada.OnServer->GetActorLocation().Z, 200);
	EXPECT_TRUE(HeldBy(Ada.OnServer));
}

// Takes 400 random steps and checks that the bound contexts depend on the situation alone. The map
// keeps, for each situation, the contexts of its first appearance and the story that led there, so
// that a failure can show both ways into the same situation.
TEST_F(Interruptions, BindTheSameKeysInTheSameSituationWhateverCameBefore)
{
	FRandomStream Random(SeedOf(3));
	const auto GetGameUI = [this] { return CastChecked<AKRPlayerController>(Ada.Client->GetPlayer())->GetGameUI(); };
	const auto Open = [&](bool bTakesActions, bool bTakesGun, bool bTakesTools)
	{
		UKRInteractWidget* const Window = CreateWidget<UKRInteractWidget>(Ada.Client->GetPlayer(), UKRInteractWidget::StaticClass());
		Window->mDisablePlayerActions = bTakesActions;
		Window->mDisableBuildGunActions = bTakesGun;
		Window->mDisablePlayerEquipmentManagement = bTakesTools;
		// Lets several windows lie on top of each other, so that they can also be closed out of
		// order.
		SetValue(Window, TEXT("mSupportsStacking"), true);
		GetGameUI()->PushWidget(Window);
	};
	const auto Close = [&]
	{
		if (const TArray<UKRInteractWidget*> Windows = GetGameUI()->GetInteractWidgetStack(); !Windows.IsEmpty())
		{
			// Picks any window of the stack, not just the top one.
			GetGameUI()->PopWidget(Windows[Random.RandHelper(Windows.Num())]);
		}
	};
	const auto GetUp = [&]
	{
		// The dead stay down; their way back is to be revived or to respawn.
		if (Ada.OnServer->IsAliveAndWell())
		{
			Ada.OnServer->RagdollCharacter(false);
		}
	};
	const auto LoseTool = [&]
	{
		if (HandsOf(Ada.OnServer).IsEmpty())
		{
			Slot(Ada.OnServer, FInventoryStack(1, Gear(TEXT("WireTrolley"))));
		}
		else
		{
			HandsOf(Ada.OnServer).Empty();
		}
	};
	const auto GetOut = [&]
	{
		if (AKRDriveablePawn* const Vehicle = Ada.OnServer->GetDrivenVehicle())
		{
			Vehicle->DriverLeave(false);
		}
	};
	const std::pair<const char*, std::function<void()>> Steps[] = {
		{ "opens a window", [&] { Open(true, true, true); } },
		{ "opens a window for builders", [&] { Open(true, false, true); } },
		{ "opens the map", [&] { Open(false, true, true); } },
		{ "opens a wheel", [&] { Open(false, false, false); } },
		{ "closes a window", Close },
		{ "closes another window", Close },
		{ "closes all windows", [&] { GetGameUI()->PopAllWidgets(); } },
		{ "presses Escape", [&] { Tap(Ada, EKeys::Escape); } },
		{ "presses P", [&] { Tap(Ada, EKeys::P); } },
		{ "presses B", [&] { Tap(Ada, EKeys::B); } },
		{ "takes out the gun", [&] { Ada.Own->SetOverrideEquipment(Ada.Own->GetBuildGun()); } },
		{ "builds", [&] { Ada.Own->GetBuildGun()->GotoState(EBuildGunState::BGS_BUILD); } },
		{ "presses H", [&] { Tap(Ada, EKeys::H); } },
		{ "loses or gets his tool", LoseTool },
		{ "falls over", [&] { Ada.OnServer->RagdollCharacter(true); } },
		{ "gets up", GetUp },
		{ "dies", [&] { Ada.OnServer->GetHealthComponent()->Kill(); } },
		{ "is revived", [&] { Ada.OnServer->RevivePlayerWithFullHealth(); } },
		{ "respawns", [&] { Respawn(); } },
		{ "swims", [&] { GoTo(Pool, Pool + FVector(500, 0, 0)); } },
		{ "leaves the water", [&] { GoTo(Home, Home + FVector(500, 0, 0)); } },
		{ "gets in", [&] { Drive(); } },
		{ "gets out", GetOut },
		{ "enters a tube", [&] { RideTube(); } },
		{ "enters a gate", [&] { TravelByGate(); } },
		{ "leaves and returns", [&] { LeaveAndReturn(); } },
	};

	// The situation at the start is entered at once, so the first return to it is already
	// compared.
	const auto [Fresh, FreshContexts] = DescribeKeys();
	std::map<std::string, std::pair<std::string, std::string>> Known = { { Fresh, { FreshContexts, "nothing" } } };
	std::string Story;
	for (int32 Round = 0; Round < 400; ++Round)
	{
		const auto& [Name, Do] = Steps[Random.RandHelper(UE_ARRAY_COUNT(Steps))];
		NetSockets::SetLocalConditions({ .Delay = 0.04, .Jitter = 0.03, .Loss = 0.05, .Seed = SeedOf(1) });
		Do();
		Advance(0.1);
		NetSockets::SetLocalConditions(FNetLineConditions());
		Advance(0.5);
		FindBodies();
		constexpr size_t MaxStory = 400;
		// Drops from the front what the old story had beyond 400 characters. With 420 characters
		// and ", swims" added, 427 less 20 leaves 407, so the text stays short and the latest
		// steps survive.
		Story = (Story + ", " + Name).substr(Story.size() > MaxStory ? Story.size() - MaxStory : 0);

		const auto [Situation, Contexts] = DescribeKeys();
		// Adds the situation if it is new and otherwise leaves the first entry alone. A new
		// situation is thus compared with itself and passes.
		const auto [Entry, IsNew] = Known.try_emplace(Situation, Contexts, Story);
		EXPECT_EQ(Entry->second.first, Contexts) << Situation << "\n after: " << Story << "\n but before after: " << Entry->second.second;

		const AKRCharacterPlayer& Body = *Ada.OnServer;
		const UKRCharacterMovementComponent& Movement = *Body.GetKRMovementComponent();
		const bool bIsCarried = Movement.IsSwimming() || Movement.IsInHyperPipe() || Body.IsInPortal() || Body.GetDrivenVehicle();
		// The message is put together only on failure, and then a tool exists, so reading its name
		// is no risk when his hands are empty.
		EXPECT_FALSE(bIsCarried && HeldBy(&Body) && HeldBy(&Body)->IsEquipped()) << "He holds " << Describe(HeldBy(&Body)->GetName()) << " after: " << Story;
	}
}

TEST_F(Interruptions, GiveADriverWhoGetsOutTheKeysOfHisToolsUnlessAWindowIsOpen)
{
	AKRPlayerController* const Player = CastChecked<AKRPlayerController>(Ada.Client->GetPlayer());
	UKRInteractWidget* const Window = CreateWidget<UKRInteractWidget>(Player, UKRInteractWidget::StaticClass());
	Window->mDisablePlayerActions = true;
	const auto GetOut = [&]
	{
		// After a lost packet, the news of his body and his tools arrives before the call that gives him his body back.
		NetSockets::SetLocalConditions({ .Loss = 1.0 });
		Ada.OnServer->GetDrivenVehicle()->DriverLeave(false);
		Advance(0.1);
		NetSockets::SetLocalConditions(FNetLineConditions());
		Advance(1.0);
	};
	const auto HasKeysOf = [this](const TCHAR* Context) { return GetBoundContexts().Contains(Context); };
	Drive();
	// The window opens while he drives, so getting out has to respect a window that his body on
	// foot has never seen.
	Player->GetGameUI()->PushWidget(Window);
	GetOut();
	EXPECT_FALSE(HasKeysOf(TEXT("Context_EquipmentActions")) || HasKeysOf(TEXT("Context_ResourceScanner")));
	Drive();
	// Closing it at the wheel leaves nothing to hold the keys back when he gets out the second
	// time.
	Player->GetGameUI()->PopWidget(Window);
	GetOut();
	EXPECT_TRUE(HasKeysOf(TEXT("Context_EquipmentActions")) && HasKeysOf(TEXT("Context_ResourceScanner")));
}

TEST_F(Interruptions, LeaveNoKeyDownThatReachesTheServerAfterTheToolIsGone)
{
	NetSockets::SetLocalConditions({ .Delay = 0.3 });
	Hold(EKeys::LeftMouseButton);
	// Moves him on the server at once, while the press is still on its way for 0.3 seconds. It
	// arrives when the water has already taken the tool from his hands.
	Place(Ada.OnServer, Pool);
	Advance(1.0);
	ASSERT_FALSE(HeldBy(Ada.OnServer) && HeldBy(Ada.OnServer)->IsEquipped());
	NetSockets::SetLocalConditions(FNetLineConditions());
	ComeHome();
	EXPECT_TRUE(Own<AKREquipmentZipline>(Ada, EEquipmentSlot::ES_ARMS)->IsEquipped());
	EXPECT_FALSE(CastChecked<AKREquipmentZipline>(HeldBy(Ada.OnServer))->GetWantToGrab()) << "The next wire takes him along, though he holds no key.";
}

TEST_F(Interruptions, LeaveNoToolOnThatAKeySwitchesAfterItsPlayerHasFallenOver)
{
	NetSockets::SetLocalConditions({ .Delay = 0.3 });
	// His own machine learns of the fall 0.3 seconds later, so it still accepts the key, and the
	// press reaches a server on which he lies limp.
	Ada.OnServer->RagdollCharacter(true);
	Keys().Tap(EKeys::RightMouseButton);
	Advance(1.0);
	NetSockets::SetLocalConditions(FNetLineConditions());
	ComeHome();
	EXPECT_FALSE(Own<AKREquipmentZipline>(Ada, EEquipmentSlot::ES_ARMS)->GetWantToGrab());
	EXPECT_FALSE(CastChecked<AKREquipmentZipline>(HeldBy(Ada.OnServer))->GetWantToGrab()) << "The next wire takes him along, though he has not asked for it.";
}

TEST_F(Interruptions, ReachAPlayerWhoseRestartArrivedBeforeHisBody)
{
	// The call names no pawn, because the client does not know the body yet.
	CastChecked<AKRPlayerController>(FindServerPlayer())->ClientRestart(nullptr);
	Advance(0.3);
	ASSERT_FALSE(Ada.Client->GetPlayer()->GetPawn());
	// Removes the old handlers, so that the keys can work only if the arrival of the controller
	// binds them anew. The next two lines do by hand what replication does when the body comes
	// after the call.
	Ada.Own->DestroyPlayerInputComponent();
	Ada.Own->Controller = Ada.Client->GetPlayer();
	Ada.Own->OnRep_Controller();
	Advance(2.0);
	FCondition Condition;
	NoteKeys(Condition);
	// Stands for any speed from 475 up to 525, because NoteKeys rounds it.
	EXPECT_EQ(Condition["speed with W"], "500");
	EXPECT_EQ(Condition["B takes the gun"], "1");
}
