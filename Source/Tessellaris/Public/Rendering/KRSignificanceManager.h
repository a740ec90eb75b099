#pragma once

#include "CoreMinimal.h"
#include "Math/GenericOctree.h"
#include "SignificanceManagerAccelerated.h"
#include "KRSignificanceManager.generated.h"

class AKRBuildableConveyorBase;
class AKRBuildableFactory;
class AKRBuildablePipeBase;
class APawn;
class UParticleSystemComponent;

/** The kinds of objects that can be registered by type. Each kind has a tag, and most have an evaluator of their own. */
UENUM( BlueprintType )
enum class EKRSignificanceType : uint8
{
	Creature,
	AudioVolume,
	GenericTick,
	ConveyorBelt,
	Factory,
	LowGainSignificance,
	MidGainSignificance,
	HighGainSignificance,
	AmbientSoundSpline,
	CustomGainSignificance,
	ParticleTickSignificance,
	TrainSignificance,
	PipelineSignificance,
	MAX
};

/** A distance band, with the requested distance that selects it. */
USTRUCT()
struct FGainSignificanceData
{
	GENERATED_BODY()

	UPROPERTY()
	EKRSignificanceType SignificanceType = EKRSignificanceType::MAX;

	UPROPERTY()
	int32 RangeKey = 0;
};

/** The state of one object in the network pass. */
USTRUCT()
struct FServerSideSignificanceData
{
	GENERATED_BODY()

	static constexpr uint8 Lost = 0;
	static constexpr uint8 Significant = 1;
	static constexpr uint8 NeverFound = 255;

	UPROPERTY()
	TWeakObjectPtr<UObject> Object;

	uint8 SignificanceState = NeverFound;

	/** How many players have found the object in the running pass. It is 0 between passes. */
	int32 QueryHits = 0;
};

/** Where a player's pawn is, and where it was when the network pass last searched around it. */
USTRUCT()
struct FKRPawnLocationData
{
	GENERATED_BODY()

	FVector CurrentLocation = FVector::ZeroVector;
	FVector LastQueryLocation = FVector::ZeroVector;
	bool HasQueried = false;
};

/**
 * Tells the objects of a world when players come near and leave. Objects register through UKRBlueprintFunctionLibrary, in one of three ways:
 * - A static object gains and loses significance by its range. The base class tracks it, and this class passes the changes on.
 * - An object in the octree gains and loses net significance when it enters or leaves the box around a player: the network pass.
 * - An object that is registered by type is not tracked at all, because RegisterObject is switched off.
 *
 * Game thread only.
 */
UCLASS()
class TESSELLARIS_API UKRSignificanceManager : public USignificanceManagerAccelerated
{
	GENERATED_BODY()

public:
	UKRSignificanceManager();

	/** Updates the static objects, then runs the network pass. */
	void Update( TArrayView<const FTransform> viewpoints ) override;

	/** These two do nothing on purpose: rating every object in every update is too slow for large factories. */
	void RegisterObject( UObject* object, FName tag, FManagedObjectSignificanceFunction significanceFunction,
		EPostSignificanceType postSignificanceType = EPostSignificanceType::None,
		FManagedObjectPostSignificanceFunction postSignificanceFunction = nullptr ) override
	{}
	void UnregisterObject( UObject* object ) override {}

	// The callbacks of the base class. They ask and tell the object through IKRSignificanceInterface, and ignore an object without it.
	float GetSignificanceRange( UObject* object ) const override;
	FVector GetObjectLocation( UObject* object ) const override;
	bool GetIsTickManaged( UObject* object ) const override;
	int32 GetNumTickLevels( UObject* object ) const override;
	float GetTickExponent( UObject* object ) const override;
	void SetIsSignificance( UObject* object, bool isSignificant ) override;
	void OnSignificanceLoss( UObject* object, EPostSignificanceType postType ) override;
	void OnSignificanceGain( UObject* object, EPostSignificanceType postType ) override;
	void OnSignificanceTickRateUpdate( UObject* object, int32 tickLevel, int32 numTickLevels ) override;

	/** Passes the object to RegisterObject with the tag and the functions of the type. A type without functions is ignored, and MAX is fatal. */
	void RegisterSignificanceObject( UObject* object, EKRSignificanceType type );

	/** Returns the tag of the type, or none for a value that is not a type. */
	static FName GetTagFromTagEnum( EKRSignificanceType type );

	/** Returns the custom band for an object with a range of its own, and otherwise the band whose key is nearest to the range. */
	FGainSignificanceData GetClosestGainSignificanceData( UObject* object, float range ) const;

	/** Adds the object to the network pass with its present bounds. It is found only when a player next moves far enough or joins. */
	void AddObjectToSignificanceOctTree( UObject* object );
	/** Removes the object from the network pass, without a loss event. */
	void RemoveObjectFromSignificanceOctTree( UObject* object );

	/** Writes the objects that are registered by type to the log. */
	void DumpSignificanceManagedObjects() const;

	// The evaluators rate an object from one viewpoint. A higher value means nearer, except for particles.
	static float GenericTickSignificance( FManagedObjectInfo* info, const FTransform& viewpoint );
	static float ParticleTickSignificance( FManagedObjectInfo* info, const FTransform& viewpoint );
	static float FactorySignificance( FManagedObjectInfo* info, const FTransform& viewpoint );
	static float LowDistanceSignificance( FManagedObjectInfo* info, const FTransform& viewpoint );
	static float MidDistanceSignificance( FManagedObjectInfo* info, const FTransform& viewpoint );
	static float HighDistanceSignificance( FManagedObjectInfo* info, const FTransform& viewpoint );
	static float CustomDistanceSignificance( FManagedObjectInfo* info, const FTransform& viewpoint );
	// For these three, an object of another class is fatal.
	static float AudioVolumeSignificance( FManagedObjectInfo* info, const FTransform& viewpoint );
	static float AmbientSoundSplineSignificance( FManagedObjectInfo* info, const FTransform& viewpoint );
	static float TrainSignificance( FManagedObjectInfo* info, const FTransform& viewpoint );

	// The post-significance functions react to a new rating. The old one is -1 the first time. Only the particle function acts on the final call.
	static void GenericTickPostSignificance( FManagedObjectInfo* info, float oldSignificance, float newSignificance, bool isFinal );
	static void ParticleTickPostSignificance( FManagedObjectInfo* info, float oldSignificance, float newSignificance, bool isFinal );
	static void FactoryPostSignificance( FManagedObjectInfo* info, float oldSignificance, float newSignificance, bool isFinal );
	static void GainSignificanceOnDistancePostSignificance( FManagedObjectInfo* info, float oldSignificance, float newSignificance, bool isFinal );
	static void AudioVolumePostSignificance( FManagedObjectInfo* info, float oldSignificance, float newSignificance, bool isFinal );
	static void AmbientSoundSplinePostSignificance( FManagedObjectInfo* info, float oldSignificance, float newSignificance, bool isFinal );
	static void TrainPostSignificance( FManagedObjectInfo* info, float oldSignificance, float newSignificance, bool isFinal );

	/** Fires the gain or the loss when the significance crosses 0.01. A first rating always fires one of them. */
	static void UpdateSignificanceStatus( float oldSignificance, float newSignificance, UObject* object );
	/** Returns the location of a scene component or an actor, and the origin for anything else. */
	static FVector GetObjectLocation_Old( UObject* object );
	/** Sets the tick interval of a scene component, or of an actor and all its components. */
	static void SetObjectTickRate( UObject* object, float interval );
	/** Switches the tick of a scene component, or of an actor and all its components. An actor that already has the state is left alone. */
	static void SetObjectTicks( UObject* object, bool shouldTick );
	static void SetObjectLOD( FManagedObjectInfo* info, int32 lod );

	/** Makes the five best rated conveyors significant, and takes significance from those that have dropped out. */
	void UpdateConveyorBelts();
	/** Does the same for the three best rated pipes. */
	void UpdatePipelines();

	/** Registers a particle component that wants its significance managed while it is active, and unregisters it afterwards. */
	static void OnComponentActivationChange( UParticleSystemComponent* component, bool isActivated );

	/** If false, nothing is updated, and an object that is added by type is significant at once. */
	UPROPERTY( EditAnywhere, Category = "Significance" )
	bool mIsEnabled = true;

	/** The length of the last frame. A client's viewport stores it before each update. */
	float mLastFrameDeltaTime = 0.f;

private:
	struct FOctreeElement
	{
		FObjectKey Object;
		FBoxCenterAndExtent Bounds;
		UKRSignificanceManager* Manager;
	};

	struct FOctreeSemantics
	{
		static constexpr int32 MaxElementsPerLeaf = 10;
		static constexpr int32 MinInclusiveElementsPerNode = 5;
		static constexpr int32 MaxNodeDepth = 10;
		using ElementAllocator = FDefaultAllocator;

		static const FBoxCenterAndExtent& GetBoundingBox( const FOctreeElement& element ) { return element.Bounds; }
		static bool AreElementsEqual( const FOctreeElement& a, const FOctreeElement& b ) { return a.Object == b.Object; }
		static void SetElementId( const FOctreeElement& element, FOctreeElementId2 id );
	};

	struct FOctreeMember
	{
		FServerSideSignificanceData Data;
		FOctreeElementId2 ElementId;
	};

	void UpdateNetSignificance();
	/** Fills mPlayerPawns and mPawnToLocationMap. Returns true if a pawn is new or has moved far enough for a new search. */
	bool RefreshPawnLocations();
	void FindObjectsNearPawns();
	void CollectObjectsNotFound();
	void ReportNetGains();
	void ReportNetLosses();
	void RemoveOctreeMember( FObjectKey object );

	template<class BuildableType> void UpdateBatch( EKRSignificanceType type, int32 maxSignificant, TArray<TObjectPtr<BuildableType>>& previous );

	UPROPERTY()
	TArray<FGainSignificanceData> mGainSignificanceData;

	UPROPERTY()
	TArray<TObjectPtr<AKRBuildableFactory>> mPreviousSignificantFactories;

	/** The conveyors and the pipes that the last batch made significant. */
	UPROPERTY()
	TArray<TObjectPtr<AKRBuildableConveyorBase>> mPreviousSignificantConveyorBases;

	UPROPERTY()
	TArray<TObjectPtr<AKRBuildablePipeBase>> mPreviousSignificantPipelines;

	TOctree2<FOctreeElement, FOctreeSemantics> mServerSignificanceOctree;
	TMap<FObjectKey, FOctreeMember> mServerSideSignificanceMap;
	/** Whether an object was added since the last search around the players, who may be standing beside it. */
	bool mHasNewOctreeMembers = false;

	/** The objects that have net significance. */
	UPROPERTY()
	TSet<TObjectPtr<UObject>> mSignificantSet;

	UPROPERTY()
	TMap<TWeakObjectPtr<APawn>, FKRPawnLocationData> mPawnToLocationMap;

	// The working lists of the network pass, which keep their memory between passes.
	TArray<TWeakObjectPtr<APawn>> mPlayerPawns;
	TArray<FObjectKey> mFoundObjects;
	TArray<FObjectKey> mLostObjects;
};
