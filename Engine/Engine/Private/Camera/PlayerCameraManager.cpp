/*
 * Works out a player's view on request, runs the camera modifiers and exchanges views between
 * client and server. ComputeUnmodifiedView derives the view from the view target, and ComputeView
 * adds ModifiedBy, the difference that the modifiers made in the last UpdateCamera. ModifierList
 * stays sorted by ascending priority as AddNewCameraModifier inserts into it, and this is the
 * order in which modifiers run. ClientView has two uses: where ReportView runs it is the view last
 * sent, and ReceiveClientView fills it with a view that then serves for a player who is not local.
 */
#include "Camera/PlayerCameraManager.h"

#include "Camera/CameraModifier.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"

APlayerCameraManager::APlayerCameraManager(const FObjectInitializer& ObjectInitializer)
	: Super(ObjectInitializer)
{
	PrimaryActorTick.TickGroup = TG_PrePhysics;
	PrimaryActorTick.bTickEvenWhenPaused = true;
	bHidden = true;
	SetCanBeDamaged(false);
}

UCameraModifier* APlayerCameraManager::AddNewCameraModifier(TSubclassOf<UCameraModifier> ModifierClass)
{
	if (!ModifierClass || ModifierClass->HasAnyClassFlags(CLASS_Abstract))
	{
		return nullptr;
	}
	UCameraModifier* const Modifier = NewObject<UCameraModifier>(this, ModifierClass);
	// Finds the first modifier with a higher priority, so equals keep the order in which they were
	// added. With priorities 10 and 20 in the list, a new 15 goes to index 1, and a new 20 goes to
	// the end.
	const int32 Next = ModifierList.IndexOfByPredicate([Modifier](const UCameraModifier* Other) { return Other->Priority > Modifier->Priority; });
	ModifierList.Insert(Modifier, Next == INDEX_NONE ? ModifierList.Num() : Next);
	Modifier->AddedToCamera(this);
	return Modifier;
}

UCameraModifier* APlayerCameraManager::FindCameraModifierByClass(TSubclassOf<UCameraModifier> ModifierClass)
{
	// Compares the exact class, so a modifier of a derived class is not found.
	const auto* const Found = ModifierList.FindByPredicate([&](const UCameraModifier* Modifier) { return Modifier->GetClass() == ModifierClass; });
	return Found ? Found->Get() : nullptr;
}

void APlayerCameraManager::ForEachCameraModifier(TFunctionRef<bool(UCameraModifier*)> Fn)
{
	// The copy lets Fn add or remove modifiers. One that is removed during the loop is still
	// visited.
	for (UCameraModifier* const Modifier : TArray<TObjectPtr<UCameraModifier>>(ModifierList))
	{
		if (!Fn(Modifier))
		{
			return;
		}
	}
}

bool APlayerCameraManager::RemoveCameraModifier(UCameraModifier* ModifierToRemove) { return ModifierList.Remove(ModifierToRemove) > 0; }

void APlayerCameraManager::ApplyCameraModifiers(float DeltaTime, FMinimalViewInfo& InOutPOV)
{
	// Iterates over a copy, because a modifier may add and remove others.
	for (UCameraModifier* const Modifier : TArray<TObjectPtr<UCameraModifier>>(ModifierList))
	{
		// A modifier that returns true ends the chain, and those with a higher priority number do
		// not run in this update.
		if (!Modifier->IsDisabled() && Modifier->ModifyCamera(DeltaTime, InOutPOV))
		{
			return;
		}
	}
}

void APlayerCameraManager::ProcessViewRotation(float DeltaTime, FRotator& OutViewRotation, FRotator& OutDeltaRot)
{
	for (UCameraModifier* const Modifier : TArray<TObjectPtr<UCameraModifier>>(ModifierList))
	{
		if (!Modifier->IsDisabled() && Modifier->ProcessViewRotation(GetViewTarget(), DeltaTime, OutViewRotation, OutDeltaRot))
		{
			// Leaves the loop but not the method, because the remaining delta must still be
			// applied.
			break;
		}
	}
	if (!OutDeltaRot.IsZero())
	{
		OutViewRotation += OutDeltaRot;
		// ClampAngle compares angles around the circle, so with limits of -90 and 90 a pitch of
		// 350 counts as -10 and passes.
		OutViewRotation.Pitch = FMath::ClampAngle(OutViewRotation.Pitch, double(ViewPitchMin), double(ViewPitchMax));
		// Cleared so that the caller cannot apply the same delta a second time.
		OutDeltaRot = FRotator::ZeroRotator;
	}
}

AActor* APlayerCameraManager::GetViewTarget() const { return PCOwner ? PCOwner->GetViewTarget() : nullptr; }

APawn* APlayerCameraManager::GetViewTargetPawn() const
{
	AActor* const Target = GetViewTarget();
	// The view target may be a controller, which stands for the pawn it controls.
	const AController* const Controller = Cast<AController>(Target);
	return Controller ? Controller->GetPawn() : Cast<APawn>(Target);
}

FMinimalViewInfo APlayerCameraManager::ComputeView() const
{
	FMinimalViewInfo View = ComputeUnmodifiedView();
	View.Location += ModifiedBy.Location;
	View.Rotation += ModifiedBy.Rotation;
	View.FOV += ModifiedBy.FOV;
	return View;
}

FMinimalViewInfo APlayerCameraManager::ComputeUnmodifiedView() const
{
	FMinimalViewInfo View;
	View.FOV = DefaultFOV + RideFOVOffset;
	if (!PCOwner)
	{
		return View;
	}

	AActor* const Target = PCOwner->GetViewTarget();
	// A player controller that is its own view target stands for its pawn, which may be null.
	const APawn* const Pawn = Target == PCOwner ? PCOwner->GetPawn() : Cast<APawn>(Target);
	const bool bIsLocal = PCOwner->IsLocalController();
	// The reported view is accepted only near the view target. With a limit of 100, a camera 60
	// away passes, as 3600 <= 10000; one that is farther away is ignored, and the view is derived
	// from the target instead.
	if (!bIsLocal && ClientView && FVector::DistSquared(ClientView->Location, Target->GetActorLocation()) <= FMath::Square(MaxClientCameraDistance))
	{
		View.Location = ClientView->Location;
		// Pitch is in the low 16 bits and yaw in the high 16, as ReportView packs them. Roll is
		// not sent.
		View.Rotation.Pitch = FRotator::DecompressAxisFromShort(ClientView->PitchAndYaw & 0xffff);
		View.Rotation.Yaw = FRotator::DecompressAxisFromShort((ClientView->PitchAndYaw >> 16) & 0xffff);
	}
	else if (Pawn && !(bIsLocal && Target->HasActiveCameraComponent()))
	{
		// An override of GetPawnViewLocation may ask this camera manager, so it is bypassed.
		View.Location = Pawn->APawn::GetPawnViewLocation();
		// The player's own pawn follows the control rotation directly; another pawn that is being
		// watched gives its own view rotation.
		View.Rotation = Pawn == PCOwner->GetPawnOrSpectator() ? PCOwner->GetControlRotation() : Pawn->GetViewRotation();
	}
	else if (Target == PCOwner)
	{
		View.Location = Target->GetActorLocation();
		View.Rotation = Target->GetActorRotation();
	}
	else
	{
		// The time step is zero because this is a query that can run many times between updates.
		Target->CalcCamera(0.f, View);
	}
	return View;
}

void APlayerCameraManager::GetCameraViewPoint(FVector& OutCamLoc, FRotator& OutCamRot) const
{
	const FMinimalViewInfo View = ComputeView();
	OutCamLoc = View.Location;
	OutCamRot = View.Rotation;
}

void APlayerCameraManager::UpdateCamera(float DeltaTime)
{
	if (PCOwner && PCOwner->IsLocalController() && !ModifierList.IsEmpty())
	{
		const FMinimalViewInfo View = ComputeUnmodifiedView();
		FMinimalViewInfo Modified = View;
		ApplyCameraModifiers(DeltaTime, Modified);
		// Keeps the difference rather than the result, so that ComputeView can add it to a view
		// target that has moved since. Normalizing takes the short way round: from a yaw of 350 to
		// one of 10 the difference is -340, which becomes 20.
		ModifiedBy = { Modified.Location - View.Location, (Modified.Rotation - View.Rotation).GetNormalized(), Modified.FOV - View.FOV };
	}
	else
	{
		// Without this reset, the effect of the last modifier would stay in the view after its
		// removal.
		ModifiedBy = { FVector::ZeroVector, FRotator::ZeroRotator, 0.f };
	}
	if (PCOwner && GetNetMode() == NM_Client)
	{
		ReportView(DeltaTime);
	}
}

void APlayerCameraManager::ReportView(float DeltaTime)
{
	// The reports are unreliable. When the view has stopped changing, it is sent several times at once, because the player may act soon. After that it is
	// repeated at long intervals.
	constexpr int32 NumPromptRepeats = 4;
	constexpr float RepeatInterval = 1.f;
	constexpr double LocationTolerance = 0.5;
	const FMinimalViewInfo View = ComputeView();
	// A yaw of 90 degrees becomes 0x4000, so with a pitch of 0 the packed value is 0x40000000. The
	// cast to uint32 comes before the shift, since a yaw of 180 or more reaches the top bit.
	const int32 PitchAndYaw = int32(uint32(FRotator::CompressAxisToShort(View.Rotation.Yaw)) << 16 | FRotator::CompressAxisToShort(View.Rotation.Pitch));
	TimeSinceReport += DeltaTime;
	// Compares with the view last sent, not with that of the last update, so a slow drift adds up
	// until it passes the tolerance.
	const bool bHasChanged = !ClientView || ClientView->PitchAndYaw != PitchAndYaw || !ClientView->Location.Equals(View.Location, LocationTolerance);
	if (bHasChanged || bShouldSendClientSideCameraUpdate || NumRepeatsLeft > 0 || TimeSinceReport >= RepeatInterval)
	{
		bShouldSendClientSideCameraUpdate = false;
		// A change is sent and sets the count to 4. The next four updates without a change send
		// again while it falls to 0, and from then on the interval decides.
		NumRepeatsLeft = bHasChanged ? NumPromptRepeats : FMath::Max(NumRepeatsLeft - 1, 0);
		ClientView = FClientView{ View.Location, PitchAndYaw };
		TimeSinceReport = 0.f;
		PCOwner->ServerUpdateCamera(View.Location, PitchAndYaw);
	}
}

void APlayerCameraManager::ReceiveClientView(const FVector& Location, int32 PitchAndYaw) { ClientView = FClientView{ Location, PitchAndYaw }; }

#include UE_INLINE_GENERATED_CPP_BY_NAME(PlayerCameraManager)
