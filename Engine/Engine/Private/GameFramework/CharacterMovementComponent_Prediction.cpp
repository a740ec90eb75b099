// How the controlling client and the server agree on a character's movement.

#include "Components/CapsuleComponent.h"
#include "Engine/World.h"
#include "GameFramework/Character.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "GameFramework/Controller.h"

namespace MovePrediction
{
	/** The longest move, in seconds. A client that has a longer frame loses the rest of it. */
	constexpr float MaxMoveDeltaTime = 0.125f;
	/** A move that is shorter than this waits for the next, to be combined with it. */
	constexpr float MinSendInterval = 1.f / 61.f;
	constexpr float MinSendIntervalAtRest = 1.f / 12.f;
	/** Each move is sent in up to this many calls, so that it is only lost if all of them are. */
	constexpr int32 MaxMovesPerCall = 5;
	/** The distance up to which the client's result counts as right. */
	constexpr double MaxPositionError = 1.75;

	/** The time budget that absorbs the jitter of a connection. The server makes the moves of a client that leaves twice as much unused. */
	constexpr float NormalTimeBudget = 0.25f;
	/** How much faster than the server's the clock of an honest client may run. */
	constexpr float ClockTolerance = 1.005f;

	/** In a packed mode, the custom modes follow the engine's own. */
	constexpr uint8 FirstCustomMode = MOVE_MAX;

	static bool AreAlike(const FCharacterMoveResult& A, const FCharacterMoveResult& B, double Tolerance)
	{
		return A.MovementMode == B.MovementMode && A.bIsCrouched == B.bIsCrouched && A.bIsRelativeToBase == B.bIsRelativeToBase && A.Base == B.Base
			&& FVector::DistSquared(A.FeetLocation, B.FeetLocation) <= FMath::Square(Tolerance);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Saved moves

void FSavedMove_Character::Clear() { *this = FSavedMove_Character(); }

void FSavedMove_Character::SetMoveFor(ACharacter* C, float InDeltaTime, const FVector& NewAccel, FNetworkPredictionData_Client_Character& ClientData)
{
	const UCharacterMovementComponent* const Movement = C->GetCharacterMovement();
	TimeStamp = C->GetWorld()->GetTimeSeconds();
	DeltaTime = InDeltaTime;
	// The client moves with the acceleration as the server will receive it.
	Acceleration = FVector(FMath::RoundToDouble(NewAccel.X), FMath::RoundToDouble(NewAccel.Y), FMath::RoundToDouble(NewAccel.Z));
	SavedControlRotation = C->GetControlRotation();
	bPressedJump = C->bPressedJump;
	bWantsToCrouch = Movement->bWantsToCrouch;

	bWasJumping = C->bWasJumping;
	JumpKeyHoldTime = C->JumpKeyHoldTime;
	JumpCurrentCount = C->JumpCurrentCount;

	StartState = Movement->GetMoveResult();
	StartVelocity = Movement->Velocity;
	StartBase = C->GetMovementBase();
	StartCapsuleHalfHeight = C->GetSimpleCollisionHalfHeight();
}

void FSavedMove_Character::PostUpdate(ACharacter* C)
{
	EndState = C->GetCharacterMovement()->GetMoveResult();
	SavedVelocity = C->GetCharacterMovement()->Velocity;
}

void FSavedMove_Character::PrepMoveFor(ACharacter* C)
{
	C->bWasJumping = bWasJumping;
	C->JumpKeyHoldTime = JumpKeyHoldTime;
	C->JumpCurrentCount = JumpCurrentCount;
}

uint8 FSavedMove_Character::GetCompressedFlags() const { return uint8((bPressedJump ? FLAG_JumpPressed : 0) | (bWantsToCrouch ? FLAG_WantsToCrouch : 0)); }

bool FSavedMove_Character::CanCombineWith(const FSavedMovePtr& NewMove, ACharacter* InCharacter, float MaxDelta) const
{
	const bool bHasSameInput = GetCompressedFlags() == NewMove->GetCompressedFlags() && !bPressedJump && Acceleration == NewMove->Acceleration;
	// Combining undoes this move, so nothing else may have happened in it or since.
	const bool bWasUneventful = StartState.MovementMode == EndState.MovementMode && StartBase == NewMove->StartBase
		&& StartCapsuleHalfHeight == NewMove->StartCapsuleHalfHeight && MovePrediction::AreAlike(EndState, NewMove->StartState, UE_KINDA_SMALL_NUMBER)
		&& SavedVelocity == NewMove->StartVelocity && InCharacter->GetCharacterMovement()->PendingLaunchVelocity.IsZero();
	return bHasSameInput && bWasUneventful && DeltaTime + NewMove->DeltaTime <= MaxDelta;
}

void FSavedMove_Character::CombineWith(const FSavedMove_Character* OldMove, ACharacter* InCharacter)
{
	DeltaTime += OldMove->DeltaTime;
	StartState = OldMove->StartState;
	StartVelocity = OldMove->StartVelocity;

	UCharacterMovementComponent* const Movement = InCharacter->GetCharacterMovement();
	Movement->MoveToResult(StartState);
	Movement->Velocity = StartVelocity;
}

FNetworkPredictionData_Client_Character::FNetworkPredictionData_Client_Character(const UCharacterMovementComponent& ClientMovement)
	: MaxSmoothNetUpdateDist(ClientMovement.NetworkMaxSmoothUpdateDistance)
	, NoSmoothNetUpdateDist(ClientMovement.NetworkNoSmoothUpdateDistance)
{}

FSavedMovePtr FNetworkPredictionData_Client_Character::AllocateNewMove() { return MakeShared<FSavedMove_Character>(); }

// ---------------------------------------------------------------------------------------------------------------------
// What both sides share

uint8 UCharacterMovementComponent::PackNetworkMovementMode() const
{
	return MovementMode == MOVE_Custom ? uint8(MovePrediction::FirstCustomMode + CustomMovementMode) : uint8(MovementMode.GetValue());
}

void UCharacterMovementComponent::ApplyNetworkMovementMode(const uint8 ReceivedMode)
{
	if (ReceivedMode >= MovePrediction::FirstCustomMode)
	{
		SetMovementMode(MOVE_Custom, ReceivedMode - MovePrediction::FirstCustomMode);
	}
	else
	{
		SetMovementMode(EMovementMode(ReceivedMode));
	}
}

FCharacterMoveResult UCharacterMovementComponent::GetMoveResult() const
{
	FCharacterMoveResult Result;
	Result.FeetLocation = GetActorFeetLocation();
	Result.MovementMode = PackNetworkMovementMode();
	Result.bIsCrouched = IsCrouching();

	if (UPrimitiveComponent* const Base = GetMovementBase(); HasMovingCopies(Base))
	{
		Result.Base = Base;
		Result.bIsRelativeToBase = true;
		Result.FeetLocation = OldBaseTransform.InverseTransformPositionNoScale(Result.FeetLocation);
	}
	return Result;
}

bool UCharacterMovementComponent::MoveToResult(const FCharacterMoveResult& Result)
{
	const UPrimitiveComponent* const Base = Result.Base.Get();
	if (Result.bIsRelativeToBase && !Base)
	{
		return false;
	}
	// If the base has moved since the last move, that also turns the character, and carries other riders out of his way.
	UpdateBasedMovement(0.f);
	const FVector Feet = Base ? GetFrameOfBase(*Base).TransformPositionNoScale(Result.FeetLocation) : Result.FeetLocation;
	UpdatedComponent->AddWorldOffset(Feet - GetActorFeetLocation(), false, nullptr, ETeleportType::TeleportPhysics);
	RefreshFloor();
	return true;
}

void UCharacterMovementComponent::UpdateFromCompressedFlags(uint8 Flags)
{
	if (CharacterOwner)
	{
		CharacterOwner->bPressedJump = (Flags & FSavedMove_Character::FLAG_JumpPressed) != 0;
		bWantsToCrouch = (Flags & FSavedMove_Character::FLAG_WantsToCrouch) != 0;
	}
}

void UCharacterMovementComponent::MoveAutonomous(float ClientTimeStamp, float DeltaTime, uint8 CompressedFlags, const FVector& NewAccel)
{
	UpdateFromCompressedFlags(CompressedFlags);
	MoveWithInput(DeltaTime, NewAccel);
}

// ---------------------------------------------------------------------------------------------------------------------
// The client

FNetworkPredictionData_Client* UCharacterMovementComponent::GetPredictionData_Client() const
{
	if (!ClientPredictionData)
	{
		ClientPredictionData = new FNetworkPredictionData_Client_Character(*this);
	}
	return ClientPredictionData;
}

FNetworkPredictionData_Client_Character* UCharacterMovementComponent::GetPredictionData_Client_Character() const
{
	return static_cast<FNetworkPredictionData_Client_Character*>(GetPredictionData_Client());
}

void UCharacterMovementComponent::ResetPredictionData_Client()
{
	delete ClientPredictionData;
	ClientPredictionData = nullptr;
}

void UCharacterMovementComponent::ReplicateMoveToServer(float DeltaTime, const FVector& InputAcceleration)
{
	using namespace MovePrediction;
	FNetworkPredictionData_Client_Character* Data = GetPredictionData_Client_Character();
	const FSavedMovePtr Move = Data->AllocateNewMove();
	Move->Clear();
	Move->SetMoveFor(CharacterOwner, FMath::Min(DeltaTime, MaxMoveDeltaTime), InputAcceleration, *Data);

	const bool bHadPendingMove = Data->PendingMove.IsValid();
	const bool bIsCombined = bHadPendingMove && PendingImpulseToApply.IsZero() && PendingForceToApply.IsZero()
		&& Data->PendingMove->CanCombineWith(Move, CharacterOwner, MaxMoveDeltaTime);
	if (bIsCombined)
	{
		Move->CombineWith(Data->PendingMove.Get(), CharacterOwner);
		Data->SavedMoves.Pop();
	}

	const bool bWasPushed = !PendingLaunchVelocity.IsZero() || !PendingImpulseToApply.IsZero() || !PendingForceToApply.IsZero();
	MoveWithInput(Move->DeltaTime, Move->Acceleration);
	if (!HasValidData())
	{
		return;
	}
	Move->PostUpdate(CharacterOwner);

	Data = GetPredictionData_Client_Character(); // An event of the move may have reset the data.
	if (Data->SavedMoves.Num() >= Data->MaxSavedMoveCount)
	{
		Data->SavedMoves.RemoveAt(0);
	}
	Data->SavedMoves.Add(Move);

	const bool bIsAtRest = Move->Acceleration.IsZero() && Move->StartVelocity.IsZero() && Velocity.IsZero();
	const bool bMayWait = (bIsCombined || !bHadPendingMove) && !bWasPushed && Move->DeltaTime < (bIsAtRest ? MinSendIntervalAtRest : MinSendInterval);
	Data->PendingMove = bMayWait ? Move : nullptr;
	if (!bMayWait)
	{
		SendSavedMoves();
	}
}

void UCharacterMovementComponent::SendSavedMoves()
{
	const TArray<FSavedMovePtr>& SavedMoves = ClientPredictionData->SavedMoves;
	TArray<FCharacterNetworkMoveData> Moves;
	for (int32 Index = FMath::Max(SavedMoves.Num() - MovePrediction::MaxMovesPerCall, 0); Index < SavedMoves.Num(); ++Index)
	{
		const FSavedMove_Character& Saved = *SavedMoves[Index];
		FCharacterNetworkMoveData& Move = Moves.AddDefaulted_GetRef();
		Move.TimeStamp = Saved.TimeStamp;
		Move.DeltaTime = Saved.DeltaTime;
		Move.Acceleration = Saved.Acceleration;
		Move.ViewYaw = FRotator::CompressAxisToShort(Saved.SavedControlRotation.Yaw);
		Move.ViewPitch = FRotator::CompressAxisToShort(Saved.SavedControlRotation.Pitch);
		Move.CompressedMoveFlags = Saved.GetCompressedFlags();
	}
	CharacterOwner->ServerMove(Moves, SavedMoves.Last()->EndState);
}

FSavedMovePtr UCharacterMovementComponent::ForgetMovesUpTo(double TimeStamp)
{
	if (!ClientPredictionData)
	{
		return nullptr;
	}
	TArray<FSavedMovePtr>& SavedMoves = ClientPredictionData->SavedMoves;
	const int32 Index = SavedMoves.IndexOfByPredicate([TimeStamp](const FSavedMovePtr& Move) { return Move->TimeStamp == TimeStamp; });
	if (Index == INDEX_NONE || SavedMoves[Index] == ClientPredictionData->PendingMove)
	{
		return nullptr;
	}
	const FSavedMovePtr Move = SavedMoves[Index];
	SavedMoves.RemoveAt(0, Index + 1);
	return Move;
}

void UCharacterMovementComponent::ClientReceiveAck(double TimeStamp)
{
	// A correction has put the character back before these moves, so they are needed until they have been replayed.
	if (ClientPredictionData && !ClientPredictionData->bUpdatePosition)
	{
		ForgetMovesUpTo(TimeStamp);
	}
}

void UCharacterMovementComponent::ClientReceiveAdjustment(const FClientAdjustment& Adjustment)
{
	const FCharacterMoveResult& Result = Adjustment.Result;
	if (!HasValidData() || UpdatedComponent->GetAttachParent() || (Result.bIsRelativeToBase && !Result.Base.IsValid()))
	{
		return;
	}
	const FSavedMovePtr Move = ForgetMovesUpTo(Adjustment.TimeStamp);
	// The server objects to every move that was under way when it first did. The replay has put those right already.
	if (!Move || (!ClientPredictionData->bUpdatePosition && MovePrediction::AreAlike(Move->EndState, Result, MovePrediction::MaxPositionError)))
	{
		return;
	}

	++ClientPredictionData->NumCorrections;
	ClientPredictionData->bUpdatePosition = true;
	if (Result.bIsCrouched != IsCrouching())
	{
		const TGuardValue<bool> Replaying(CharacterOwner->bClientUpdating, true);
		Result.bIsCrouched ? Crouch(true) : UnCrouch(true);
	}
	MoveToResult(Result);
	ApplyNetworkMovementMode(Result.MovementMode);
	Velocity = Adjustment.Velocity;
	bJustTeleported = true;
}

bool UCharacterMovementComponent::ClientUpdatePositionAfterServerUpdate()
{
	if (!ClientPredictionData || !ClientPredictionData->bUpdatePosition)
	{
		return false;
	}
	ClientPredictionData->bUpdatePosition = false;

	// A jump that was requested since the last move belongs to the next one, not to the replay.
	const TGuardValue<bool> Replaying(CharacterOwner->bClientUpdating, true);
	const TGuardValue<bool> KeptJump(CharacterOwner->bPressedJump, false);
	const TGuardValue<bool> KeptCrouch(bWantsToCrouch, false);
	const TGuardValue<FVector> KeptLaunch(PendingLaunchVelocity, FVector::ZeroVector);
	const TGuardValue<FVector> KeptImpulse(PendingImpulseToApply, FVector::ZeroVector);
	const TGuardValue<FVector> KeptForce(PendingForceToApply, FVector::ZeroVector);
	for (const FSavedMovePtr& Move : TArray<FSavedMovePtr>(ClientPredictionData->SavedMoves))
	{
		if (HasValidData())
		{
			Move->StartState = GetMoveResult();
			Move->StartVelocity = Velocity;
			Move->PrepMoveFor(CharacterOwner);
			MoveAutonomous(float(Move->TimeStamp), Move->DeltaTime, Move->GetCompressedFlags(), Move->Acceleration);
			Move->PostUpdate(CharacterOwner);
		}
	}
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// The server

void UCharacterMovementComponent::ServerReceiveMoves(const TArray<FCharacterNetworkMoveData>& Moves, const FCharacterMoveResult& ClientResult)
{
	using namespace MovePrediction;
	if (!HasValidData() || !IsActive() || !CharacterOwner->Controller || CharacterOwner->IsLocallyControlled() || Moves.Num() > MaxMovesPerCall)
	{
		return;
	}
	if (!ServerPredictionData)
	{
		ServerPredictionData.Emplace().TimeBudget = NormalTimeBudget;
	}

	for (const FCharacterNetworkMoveData& Move : Moves)
	{
		const bool bIsWellFormed = FMath::IsFinite(Move.TimeStamp) && FMath::IsFinite(Move.DeltaTime) && Move.DeltaTime > 0.f
			&& !Move.Acceleration.ContainsNaN();
		if (!bIsWellFormed || Move.TimeStamp <= ServerPredictionData->CurrentClientTimeStamp)
		{
			continue;
		}
		ServerPredictionData->CurrentClientTimeStamp = Move.TimeStamp;
		const float DeltaTime = FMath::Min3(Move.DeltaTime, MaxMoveDeltaTime, ServerPredictionData->TimeBudget);
		ServerPredictionData->TimeBudget -= DeltaTime;

		const FRotator View = FRotator(FRotator::DecompressAxisFromShort(Move.ViewPitch), FRotator::DecompressAxisFromShort(Move.ViewYaw), 0.0).GetNormalized();
		CharacterOwner->Controller->SetControlRotation(View);
		CharacterOwner->FaceRotation(View, DeltaTime);
		CharacterOwner->SetRemoteViewPitch(float(View.Pitch));
		if (DeltaTime >= MIN_TICK_TIME && !GetWorld()->IsPaused())
		{
			MoveAutonomous(float(Move.TimeStamp), DeltaTime, Move.CompressedMoveFlags, Move.Acceleration);
		}
		if (!HasValidData() || !ServerPredictionData)
		{
			return; // The move has cost the character its life or its controller.
		}

		FClientAdjustment& Adjustment = ServerPredictionData->PendingAdjustment.Emplace();
		Adjustment.TimeStamp = Move.TimeStamp;
		Adjustment.Result = GetMoveResult();
		Adjustment.Velocity = Velocity;
		ServerPredictionData->bAckGoodMove = AreAlike(Adjustment.Result, ClientResult, MaxPositionError);
	}
}

void UCharacterMovementComponent::ServerTickRemoteCharacter(float DeltaTime)
{
	using namespace MovePrediction;
	UpdateBasedMovement(DeltaTime);
	if (!ServerPredictionData)
	{
		return;
	}

	if (const TOptional<FClientAdjustment>& Adjustment = ServerPredictionData->PendingAdjustment)
	{
		if (ServerPredictionData->bAckGoodMove)
		{
			CharacterOwner->ClientAckGoodMove(Adjustment->TimeStamp);
		}
		else
		{
			CharacterOwner->ClientAdjustPosition(*Adjustment);
		}
		ServerPredictionData->PendingAdjustment.Reset();
	}

	// A client that holds back its moves must not hang in the air, nor save up time for a dash.
	const bool bIsRunningLow = ServerPredictionData->TimeBudget < 0.5f * NormalTimeBudget;
	ServerPredictionData->TimeBudget += bIsRunningLow ? DeltaTime * ClockTolerance : DeltaTime;
	const float Unused = ServerPredictionData->TimeBudget - NormalTimeBudget;
	if (Unused > NormalTimeBudget)
	{
		ServerPredictionData->TimeBudget = NormalTimeBudget;
		// Only crouching continues. With the other flags, the character would go on sliding or flying for as long as the client is silent.
		const uint8 Flags = bWantsToCrouch ? FSavedMove_Character::FLAG_WantsToCrouch : 0;
		MoveAutonomous(float(ServerPredictionData->CurrentClientTimeStamp), Unused, Flags, FVector::ZeroVector);
	}
}
