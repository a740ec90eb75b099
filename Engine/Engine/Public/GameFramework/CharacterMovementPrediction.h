#pragma once

#include "GameFramework/CharacterMovementReplication.h"
#include "Templates/SharedPointer.h"

class ACharacter;
class FNetworkPredictionData_Client_Character;
class FSavedMove_Character;
class UCharacterMovementComponent;

using FSavedMovePtr = TSharedPtr<FSavedMove_Character>;

/** A move that a client has made and the server has not confirmed yet. It holds what is needed to send the move and to replay it. */
class ENGINE_API FSavedMove_Character
{
public:
	/** The bits of GetCompressedFlags. The engine uses only the first two. */
	enum CompressedFlags
	{
		FLAG_JumpPressed = 0x01,
		FLAG_WantsToCrouch = 0x02,
		FLAG_Reserved_1 = 0x04,
		FLAG_Reserved_2 = 0x08,
		FLAG_Custom_0 = 0x10,
		FLAG_Custom_1 = 0x20,
		FLAG_Custom_2 = 0x40,
		FLAG_Custom_3 = 0x80,
	};

	virtual ~FSavedMove_Character() = default;

	virtual void Clear();
	/** Records the input of a move that is about to be made, and the state that it starts from. */
	virtual void SetMoveFor(ACharacter* C, float InDeltaTime, const FVector& NewAccel, FNetworkPredictionData_Client_Character& ClientData);
	/** Records the result of the move, after it has been made or replayed. */
	virtual void PostUpdate(ACharacter* C);
	/** Restores the state that a replay of the move needs and that the compressed flags do not carry. */
	virtual void PrepMoveFor(ACharacter* C);
	virtual uint8 GetCompressedFlags() const;

	/** Returns whether this move and NewMove, which follows it, can be made as one that is no longer than MaxDelta. */
	virtual bool CanCombineWith(const FSavedMovePtr& NewMove, ACharacter* InCharacter, float MaxDelta) const;
	/** Extends this move, which has not been made yet, back to the start of OldMove, and puts the character back there. */
	virtual void CombineWith(const FSavedMove_Character* OldMove, ACharacter* InCharacter);

	double TimeStamp = 0.0;
	float DeltaTime = 0.f;
	FVector Acceleration = FVector::ZeroVector;
	FRotator SavedControlRotation = FRotator::ZeroRotator;
	bool bPressedJump = false;
	bool bWantsToCrouch = false;

	bool bWasJumping = false;
	float JumpKeyHoldTime = 0.f;
	int32 JumpCurrentCount = 0;

	FCharacterMoveResult StartState;
	FVector StartVelocity = FVector::ZeroVector;
	TWeakObjectPtr<UPrimitiveComponent> StartBase;
	float StartCapsuleHalfHeight = 0.f;

	FCharacterMoveResult EndState;
	FVector SavedVelocity = FVector::ZeroVector;
};

/** The base class of what a client keeps to predict or to smooth the movement of an actor. */
class FNetworkPredictionData_Client
{
public:
	virtual ~FNetworkPredictionData_Client() = default;
};

/** What a client keeps about a character: the saved moves if it controls the character, and the smoothing offset if it does not. */
class ENGINE_API FNetworkPredictionData_Client_Character : public FNetworkPredictionData_Client
{
public:
	explicit FNetworkPredictionData_Client_Character(const UCharacterMovementComponent& ClientMovement);

	/** Creates a saved move. Override this to save more with each move. */
	virtual FSavedMovePtr AllocateNewMove();

	/** The moves that the server has not confirmed, oldest first. */
	TArray<FSavedMovePtr> SavedMoves;
	/** The last of SavedMoves while it has not been sent, so that it may still be combined with the next. */
	FSavedMovePtr PendingMove;
	/** Beyond this many saved moves, the oldest is dropped. */
	int32 MaxSavedMoveCount = 96;
	/** Whether a correction has arrived, and the saved moves have to be replayed. */
	bool bUpdatePosition = false;
	/** The number of corrections that have moved the character. */
	int32 NumCorrections = 0;

	/** How far the mesh of a simulated proxy lags behind its capsule, in world space. */
	FVector MeshTranslationOffset = FVector::ZeroVector;
	FQuat MeshRotationOffset = FQuat::Identity;
	/** The longest correction that is smoothed in full. */
	float MaxSmoothNetUpdateDist;
	/** A correction that is longer than this counts as a teleport and is not smoothed. */
	float NoSmoothNetUpdateDist;
	/** The seconds for which a simulated proxy has moved on by itself since the server's last update. */
	float ExtrapolatedTime = 0.f;
};

/** What the server keeps about a character that a client controls. */
struct FNetworkPredictionData_Server_Character
{
	/** The time stamp of the newest move that has arrived. */
	double CurrentClientTimeStamp = 0.0;
	/** The seconds of movement that the client may still use. It grows with the server's time, so that a client cannot move faster by sending more. */
	float TimeBudget = 0.f;
	/** The server's state after the newest move, while the client has not been answered. */
	TOptional<FClientAdjustment> PendingAdjustment;
	/** Whether the client's result of that move was right, so that the answer is only an acknowledgement. */
	bool bAckGoodMove = false;
};
