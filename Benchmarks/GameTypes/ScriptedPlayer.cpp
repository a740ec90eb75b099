/*
 * Plays a fixed script on the server by calling, frame by frame, the server functions that a
 * client would call. The constructor readies the character, unlocks the recipes and hands out the
 * material. Tick then derives the current job from the frame counter, moves the character through
 * Walk, and ends each deed with Build or Dismantle. Build notes the spawned actors for each job,
 * and Dismantle later takes that list back, so the two must alternate for a job.
 */
#include "ScriptedPlayer.h"

#include "Buildables/KRBuildable.h"
#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Equipment/KRBuildGunDismantle.h"
#include "Factory/KRLightweightBuildableInstanceRef.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "Hologram/KRHologram.h"
#include "Inventory/KRInventoryComponent.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"

namespace
{
	/** One thing to build. The aims are relative to the centre of the floor; they differ for what is built from one place to another. */
	struct FJob
	{
		const TCHAR* Recipe;
		FVector FirstAim;
		FVector LastAim;
		/** One click fixes the start, and one more the height of a pole there. */
		int32 NumClicksAtFirstAim = 0;

		UClass* LoadRecipe() const { return LoadClass<UKRRecipe>(nullptr, Recipe); }
	};

	// The order matters. The wire runs from the mast at (1400, 700) to the smelter at (1400,
	// -400), so both must stand before it. Tick dismantles in reverse, so the wire goes before the
	// buildings that it joins.
	const FJob Jobs[] = {
		{ TEXT("/Game/Architecture/Recipe_Slab.Recipe_Slab_C"), { -1600, 0, 0 }, { -1600, 0, 0 } },
		{ TEXT("/Game/Machines/Recipe_Smelter.Recipe_Smelter_C"), { 1400, -400, 0 }, { 1400, -400, 0 } },
		{ TEXT("/Game/Power/Recipe_Mast.Recipe_Mast_C"), { 1400, 700, 0 }, { 1400, 700, 0 } },
		{ TEXT("/Game/Power/Recipe_TinWire.Recipe_TinWire_C"), { 1400, 700, 200 }, { 1400, -400, 100 }, 1 },
		{ TEXT("/Game/Conveyors/Recipe_BeltCanvas.Recipe_BeltCanvas_C"), { -600, 1500, 0 }, { 600, 1500, 0 }, 2 },
		{ TEXT("/Game/Pipes/Recipe_PipeClay.Recipe_PipeClay_C"), { -600, -1500, 0 }, { 600, -1500, 0 }, 2 },
	};
	constexpr int32 NumJobs = UE_ARRAY_COUNT(Jobs);
	/** A belt or a pipe can begin on the floor only when these are unlocked. */
	const TCHAR* const PoleRecipes[] = { TEXT("/Game/Conveyors/Recipe_Trestle.Recipe_Trestle_C"), TEXT("/Game/Pipes/Recipe_PipeProp.Recipe_PipeProp_C") };

	/** The frames of a deed: the player looks around, then at the first aim, and then at the last one. */
	constexpr int32 FirstAimFrame = 90;
	constexpr int32 LastAimFrame = 120;
}

FScriptedPlayer::FScriptedPlayer(APlayerController& InController, const FVector& InFloorCentre, int32 NumIdleFrames)
	: Controller(&InController)
	, Character(CastChecked<AKRCharacterPlayer>(InController.GetPawn()))
	, Gun(Character->GetBuildGun())
	, FloorCentre(InFloorCentre)
	, Frame(-NumIdleFrames)
{
	BuiltByJob.SetNum(NumJobs);
	// These two calls stand in for what a client reports after it has received its pawn.
	Controller->ServerAcknowledgePossession(Character);
	CastChecked<AKRPlayerController>(Controller)->Server_FinishRespawn();
	Controller->SetViewTarget(Character);
	// The location of a character is the centre of its capsule, so half its height is added to put
	// the feet 2 units above the floor.
	Character->SetActorLocation(FloorCentre + FVector(0.0, 0.0, Character->GetSimpleCollisionHalfHeight() + 2.0));

	AKRRecipeManager& Recipes = *AKRRecipeManager::Get(Character->GetWorld());
	for (const TCHAR* const Pole : PoleRecipes)
	{
		Recipes.AddAvailableRecipe(LoadClass<UKRRecipe>(nullptr, Pole));
	}
	for (const FJob& Job : Jobs)
	{
		Recipes.AddAvailableRecipe(Job.LoadRecipe());
		// Each ingredient of each recipe gets a stack of 30, so an item that several recipes need
		// is added several times.
		for (const FItemAmount& Cost : Gun->GetCostForRecipe(Job.LoadRecipe()))
		{
			Character->GetInventory()->AddStack(FInventoryStack(30, Cost.ItemClass), true);
		}
	}
	Character->HotKeyRecipe(Jobs[0].LoadRecipe());
}

FScriptedPlayer::EDeed FScriptedPlayer::Tick(float DeltaSeconds)
{
	// One round is twelve deeds: 0 to 5 build jobs 0 to 5, and 6 to 11 dismantle jobs 5 to 0.
	// Frame 900 gives deed 6 and so job 5, the pipe; frame 1650 gives deed 11 and job 0, the slab;
	// frame 1800 begins again.
	const int32 Deed = FMath::Max(Frame, 0) / FramesPerDeed % (2 * NumJobs);
	// While Frame is negative, the remainder is zero or negative, so the player walks and looks
	// around but never clicks, builds or dismantles. Walk sees the counter already advanced.
	const int32 FrameOfDeed = Frame++ % FramesPerDeed;
	const bool bBuilds = Deed < NumJobs;
	const int32 JobIndex = bBuilds ? Deed : 2 * NumJobs - 1 - Deed;
	const FJob& Job = Jobs[JobIndex];

	const FVector Aim = FloorCentre + (FrameOfDeed <= LastAimFrame ? Job.FirstAim : Job.LastAim);
	// Frames 0 to 89 turn the view by 4 degrees each, one full circle. After that the view follows
	// the aim, which moves to the last one at frame 121.
	Walk(DeltaSeconds, FrameOfDeed < FirstAimFrame ? FRotator(-10.0, FrameOfDeed * 4.0, 0.0) : (Aim - Character->GetPawnViewLocation()).Rotation());

	if (FrameOfDeed == 0)
	{
		bBuilds ? Gun->Server_GotoBuildState(Job.LoadRecipe()) : Gun->Server_GotoState(EBuildGunState::BGS_DISMANTLE);
	}
	else if (bBuilds && FrameOfDeed <= LastAimFrame && FrameOfDeed > LastAimFrame - Job.NumClicksAtFirstAim)
	{
		// The clicks fall on the last frames of the first aim: frames 119 and 120 for two clicks,
		// and 120 alone for one.
		Gun->Server_PrimaryFire();
	}
	else if (FrameOfDeed == FramesPerDeed - 1)
	{
		// This is the last frame of the deed, so the hologram has had the frames since 121 to
		// follow the last aim.
		bBuilds ? Build(BuiltByJob[JobIndex]) : Dismantle(BuiltByJob[JobIndex]);
		return bBuilds ? EDeed::Built : EDeed::Dismantled;
	}
	return EDeed::None;
}

void FScriptedPlayer::Walk(float DeltaSeconds, const FRotator& View)
{
	constexpr double Radius = 300.0;
	constexpr double DegreesPerFrame = 2.0;
	const UCharacterMovementComponent& Movement = *Character->GetCharacterMovement();
	// The goal moves by 2 degrees, about 10.5 units, per frame and goes round in 180 frames.
	const FVector Goal = FloorCentre + FRotator(0.0, Frame * DegreesPerFrame, 0.0).Vector() * Radius;
	// The first deed's length is allowed for catching up with the goal. After that, a lag of 300
	// units or more means that the moves do not take effect as planned.
	checkf(Frame < FramesPerDeed || FVector::Dist(Goal, Movement.GetActorFeetLocation()) < Radius, TEXT("%s does not keep up"), *Character->GetName());

	FCharacterNetworkMoveData Move;
	Move.TimeStamp = Character->GetWorld()->GetTimeSeconds();
	Move.DeltaTime = DeltaSeconds;
	Move.Acceleration = (Goal - Character->GetActorLocation()).GetSafeNormal2D() * Movement.GetMaxAcceleration();
	Move.ViewYaw = FRotator::CompressAxisToShort(View.Yaw);
	Move.ViewPitch = FRotator::CompressAxisToShort(View.Pitch);

	// A bot predicts nothing, so the server answers with a correction where a real client would get a confirmation.
	Character->ServerMove({ Move }, FCharacterMoveResult());
	// Yaw goes into the upper 16 bits and pitch into the lower ones. Yaw 90 is 0x4000 and pitch
	// -10 is 0xF8E4, which gives 0x4000F8E4. The cast to unsigned comes first, so that the shift
	// cannot run into a sign bit.
	Controller->ServerUpdateCamera(Character->GetPawnViewLocation(), int32(uint32(Move.ViewYaw) << 16 | Move.ViewPitch));
}

void FScriptedPlayer::Build(TArray<TWeakObjectPtr<AActor>>& OutBuilt) const
{
	// The server's own hologram has followed the aim, so it writes the message that the client would send.
	UKRBuildGunStateBuild& State = *Gun->GetBuildState();
	// Held weakly, because the hologram may be gone after construction. If the state still has
	// this same one at the end, nothing was built.
	const TWeakObjectPtr<AKRHologram> Hologram = State.GetHologram();
	while (Hologram->CanTakeNextBuildStep() && !Hologram->DoMultiStepPlacement(false))
	{
	}
	FConstructHologramMessage Message = State.MakeConstructMessage();
	Hologram->WriteConstructMessage(Message, UKRBuildGunStateBuild::FindPackageMapForPlayerController(Controller));

	OutBuilt.Reset();
	// Lightweight buildings are left out. The slab's list therefore stays empty, which tells
	// Dismantle to find it by the aim.
	const auto Remember = [&OutBuilt](AActor* Actor)
	{
		if (const AKRBuildable* const Building = Cast<AKRBuildable>(Actor); Building && !Building->ManagedByLightweightBuildableSubsystem())
		{
			OutBuilt.Add(Actor);
		}
	};
	UWorld& World = *Gun->GetWorld();
	// The handler is bound only around the call, so it records what this construction spawns and
	// nothing that others spawn later. It also refers to local variables, so it must not outlive
	// this function.
	const FDelegateHandle Handle = World.AddOnActorSpawnedHandler(FOnActorSpawned::FDelegate::CreateLambda(Remember));
	State.Server_ConstructHologram(Message.ConstructionID, Message);
	World.RemoveOnActorSpawnedHandler(Handle);
	UE_CLOG(State.GetHologram() == Hologram.Get(), LogTemp, Fatal, TEXT("The server has refused to build %s"), *Message.Recipe->GetName());
}

void FScriptedPlayer::Dismantle(const TArray<TWeakObjectPtr<AActor>>& Actors) const
{
	TArray<AActor*> Selection;
	for (const TWeakObjectPtr<AActor>& Actor : Actors)
	{
		Selection.Add(Actor.Get());
	}

	// A foundation is no actor, so it is found by the aim.
	TArray<FDismantleLightweightBundle> Bundles;
	if (Selection.IsEmpty())
	{
		FLightweightBuildableInstanceRef Instance;
		const FHitResult& Hit = Gun->GetHitResult();
		// The hit may be a lightweight instance, for which a temporary building is spawned, or an
		// actor that is a building already. Either one supplies the class and the runtime index
		// that the bundle needs.
		const AKRBuildable* const Temporary = AKRBuildGun::ResolveLightweightHit(Hit, Instance) ? Instance.SpawnTemporaryBuildable()
																								: Cast<AKRBuildable>(Hit.GetActor());
		UE_CLOG(!Temporary, LogTemp, Fatal, TEXT("%s aims at no foundation"), *Character->GetName());
		Bundles.Add({ Temporary->GetClass(), { Temporary->GetLightweightRuntimeIndex() } });
	}
	// The gun must be in the dismantle state by now; Tick requests it in frame 0 of the deed.
	CastChecked<UKRBuildGunStateDismantle>(Gun->GetCurrentState())->Server_DismantleActors(Selection, Bundles);
}
