#pragma once

#include "Pipes/KRPipeHyperInterface.h"
#include "Pipes/KRPipeHyperJunctionConnectionInfo.h"
#include "UObject/WeakObjectPtrTemplates.h"
#include "KRPipeHyperTravel.generated.h"

class AActor;
class AKRBuildablePipeHyperJunction;
class FReferenceCollector;
class UKRPipeConnectionComponentBase;

/** A traveller's choice of the way through a hypertube junction. */
USTRUCT( BlueprintType )
struct FKRPipeHyperConnectionHistoryEntry
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	TObjectPtr<UKRPipeConnectionComponentBase> ConnectionEnteredThrough = nullptr;

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	TObjectPtr<UKRPipeConnectionComponentBase> PickedOutputConnection = nullptr;
};

/** The next junction ahead of a traveller. */
USTRUCT( BlueprintType )
struct FKRPendingHyperJunctionInfo
{
	GENERATED_BODY()

	/** Null if no junction is near enough. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	TObjectPtr<AKRBuildablePipeHyperJunction> mJunction = nullptr;

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	TObjectPtr<UKRPipeConnectionComponentBase> mConnectionEnteredThrough = nullptr;

	/** The way that is left to the junction, at the time of the search. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mDistanceToJunction = 0.f;

	/** The distance travelled on the journey at the time of the search. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mLastJunctionCheckDistance = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	TArray<FKRPipeHyperJunctionConnectionInfo> mAvailableOutputConnections;
};

/** A piece's data of one traveller, in a form that can be copied. */
USTRUCT()
struct TESSELLARIS_API FKRPipeHyperDynamicPipeData
{
	GENERATED_BODY()

	FKRPipeHyperDynamicPipeData() = default;
	FKRPipeHyperDynamicPipeData( const FKRPipeHyperDynamicPipeData& other ) { Value.InitializeFrom( other.Value ); }
	FKRPipeHyperDynamicPipeData( FKRPipeHyperDynamicPipeData&& other ) = default;
	FKRPipeHyperDynamicPipeData& operator=( const FKRPipeHyperDynamicPipeData& other )
	{
		Value.InitializeFrom( other.Value );
		return *this;
	}
	FKRPipeHyperDynamicPipeData& operator=( FKRPipeHyperDynamicPipeData&& other ) = default;

	/** Writes the path of the value's type and the value. Reading a type that is no pipe data sets the archive's error. */
	bool Serialize( FArchive& ar );
	void AddStructReferencedObjects( FReferenceCollector& collector );

	IKRPipeHyperInterface::FPipeData Value;
};

template<> struct TStructOpsTypeTraits<FKRPipeHyperDynamicPipeData> : public TStructOpsTypeTraitsBase2<FKRPipeHyperDynamicPipeData>
{
	enum
	{
		WithSerializer = true,
		WithCopy = true,
		WithAddStructReferencedObjects = true,
	};
};

/**
 * The state of a journey through hypertubes, and its tuning.
 *
 * The simulation ("real") moves in fixed steps. The traveller is seen between the results of the last two steps. Distances are measured along a piece, in
 * the piece's own direction, and a speed is positive while the distance grows.
 */
USTRUCT( BlueprintType )
struct FPlayerPipeHyperData
{
	GENERATED_BODY()

	/** The piece of tube that the simulation is in, or null. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	TWeakObjectPtr<AActor> mTravelingPipeHyperReal;

	UPROPERTY()
	FKRPipeHyperDynamicPipeData mTravelingPipeHyperRealData;

	/** The piece before that one, or null. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	TWeakObjectPtr<AActor> mTravelingPipeHyperLast;

	UPROPERTY()
	FKRPipeHyperDynamicPipeData mTravelingPipeHyperLastData;

	/** Whether the traveller left the last piece at its full length, and not at its start. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	bool mExitedLastPipeAtEnd = false;

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mPipeProgressReal = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mPipeVelocityReal = 0.f;

	/** The unit direction of travel in the world. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	FVector mPipeDirectionReal = FVector::ZeroVector;

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mPipeLengthReal = 0.f;

	/** These four hold the values at the start of the last step. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mPipeProgressLast = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mPipeVelocityLast = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	FVector mPipeDirectionLast = FVector::ZeroVector;

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mPipeLengthLast = 0.f;

	/** The seconds that are not simulated yet. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mPipeAccumulatedTime = 0.f;

	/** Whether the traveller is on his way out through an open end. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	bool mIsEjecting = false;

	/** How far beyond the end of the piece he is let go. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mEjectDistance = 0.f;

	/** The end that he leaves through, or has last left through. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	TWeakObjectPtr<UKRPipeConnectionComponentBase> mConnectionToEjectThrough;

	/** The world time of the last exit. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mLastEjectTime = 0.f;

	/** The distance travelled on this journey. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mTotalTravelDistanceReal = 0.f;

	/** The piece of tube in which the traveller is seen, or null. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	TWeakObjectPtr<AActor> mTravelingPipeHyper;

	/** These three say where he is seen. The distance is beyond the ends of the simulation's piece while he is still seen in another one. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mPipeProgress = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mPipeVelocity = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	FVector mPipeDirection = FVector::ZeroVector;

	UPROPERTY()
	FKRPipeHyperDynamicPipeData mTravelingPipeHyperData;

	/** The least speed of a traveller who does not brake. */
	UPROPERTY( EditAnywhere, Category = "Hyper Tube" )
	float mMinPipeSpeed = 300.f;

	/** The acceleration on a vertical slope. */
	UPROPERTY( EditAnywhere, Category = "Hyper Tube" )
	float mPipeGravityStrength = 1500.f;

	/** The share of the speed that friction takes in a second. */
	UPROPERTY( EditAnywhere, Category = "Hyper Tube" )
	float mPipeFriction = 0.05f;

	/** The acceleration that every piece gives. */
	UPROPERTY( EditAnywhere, Category = "Hyper Tube" )
	float mPipeConstantAcceleration = 110.f;

	UPROPERTY( EditAnywhere, Category = "Hyper Tube" )
	float mPipeCurveDamping = 0.4f;

	/** The seconds for which the sharpest part of a curve goes on braking. */
	UPROPERTY( EditAnywhere, Category = "Hyper Tube" )
	float mPipeCurveDumpingTime = 0.05f;

	/** The additional distance beyond an open end. */
	UPROPERTY( EditAnywhere, Category = "Hyper Tube" )
	float mPipeEjectOffset = 100.f;

	/** The seconds after an exit during which the same end cannot be entered. */
	UPROPERTY( EditAnywhere, Category = "Hyper Tube" )
	float mPipeEntranceImmunityTime = 0.5f;

	/** Below this speed, a traveller who pulls back turns around. */
	UPROPERTY( EditAnywhere, Category = "Hyper Tube" )
	float mMinManualControlVelocity = 3.f;

	UPROPERTY( EditAnywhere, Category = "Hyper Tube" )
	float mMaxJunctionSearchDistance = 4000.f;

	/** The sharpest curve of late, and the seconds for which it still counts. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mMaxCurveDiffThisFrame = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mMaxCurveDiffTimeLeft = 0.f;

	/** The least speed of the moment. It drops while the traveller brakes. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mPipeTempMinSpeed = 0.f;

	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	FVector mSmoothedPipeVelocity = FVector::ZeroVector;

	/** The smoothed acceleration that the camera reacts to; 0.95 at most. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	FVector mPipeCameraAcceleration = FVector::ZeroVector;

	/** Written by the camera. */
	UPROPERTY( BlueprintReadOnly, Category = "Hyper Tube" )
	float mPipeCameraFOVOffset = 0.f;
};
