#pragma once

#include "Engine/NetSerialization.h"
#include "CharacterMovementReplication.generated.h"

class UPrimitiveComponent;

/** The input of one move, as a client sends it to the server. */
USTRUCT()
struct FCharacterNetworkMoveData
{
	GENERATED_BODY()

	/** The client's world time at the end of the move. It orders and names the moves, and says nothing about their length. */
	UPROPERTY()
	double TimeStamp = 0.0;

	UPROPERTY()
	float DeltaTime = 0.f;

	UPROPERTY()
	FVector_NetQuantize Acceleration;

	/** The control rotation, compressed to 16 bits for each angle. */
	UPROPERTY()
	uint16 ViewYaw = 0;

	UPROPERTY()
	uint16 ViewPitch = 0;

	UPROPERTY()
	uint8 CompressedMoveFlags = 0;
};

/** Where a move has left a character. Client and server compare this. */
USTRUCT()
struct FCharacterMoveResult
{
	GENERATED_BODY()

	/**
	 * The bottom of the capsule, which stays in place when the capsule is resized. With a Base, it is relative to that: the two machines
	 * never see a moving base at the same place.
	 */
	UPROPERTY()
	FVector FeetLocation = FVector::ZeroVector;

	/** The movement base, if it is one that moves and that both machines know. */
	UPROPERTY()
	TWeakObjectPtr<UPrimitiveComponent> Base;

	/** Whether Base was set. The receiver may be unable to resolve it. */
	UPROPERTY()
	bool bIsRelativeToBase = false;

	/** The result of UCharacterMovementComponent::PackNetworkMovementMode. */
	UPROPERTY()
	uint8 MovementMode = 0;

	UPROPERTY()
	bool bIsCrouched = false;
};

/** Where a character stands on a vehicle or on another character, as it replicates to the clients that do not control it. */
USTRUCT()
struct FBasedMovementInfo
{
	GENERATED_BODY()

	/** The movement base, if it is one that moves and that clients know. */
	UPROPERTY()
	TWeakObjectPtr<UPrimitiveComponent> MovementBase;

	/** The location of the character relative to the base. */
	UPROPERTY()
	FVector Location = FVector::ZeroVector;

	/** The yaw of the character relative to the base. */
	UPROPERTY()
	FRotator Rotation = FRotator::ZeroRotator;
};

/** The server's state of a character after a move whose result the client got wrong. */
USTRUCT()
struct FClientAdjustment
{
	GENERATED_BODY()

	UPROPERTY()
	double TimeStamp = 0.0;

	UPROPERTY()
	FCharacterMoveResult Result;

	UPROPERTY()
	FVector Velocity = FVector::ZeroVector;
};
