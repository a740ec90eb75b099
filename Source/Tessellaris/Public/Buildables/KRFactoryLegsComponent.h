#pragma once

#include "Components/SceneComponent.h"
#include "InstanceData.h"
#include "Save/KRSaveInterface.h"
#include "KRFactoryLegsComponent.generated.h"

class UMeshComponent;
class UStaticMesh;

/** Where one foot of a building meets the ground. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FFeetOffset
{
	GENERATED_BODY()

	FFeetOffset() = default;
	/** Makes a valid foot without offset from the name of its socket, or no foot if the name gives no number. */
	explicit FFeetOffset( FName socketName );
	FFeetOffset( uint8 feetIndex, float offsetZ, bool isValidOffset )
		: FeetIndex( feetIndex )
		, OffsetZ( offsetZ )
		, IsValidOffset( isValidOffset )
	{}

	/** Returns the two-digit number in a socket name such as "foot_07" or "07", or 0 for any other name. */
	static int32 GetFeetIndexFromSocketName( FName socketName );
	/** Returns the name of this foot's socket; none for the number 0. */
	FName GetSocketName() const;

	/** The number of the foot; 0 for no foot. */
	UPROPERTY( SaveGame )
	uint8 FeetIndex = 0;

	/** The height of the ground under the foot, relative to the building's origin. */
	UPROPERTY( SaveGame )
	float OffsetZ = 0.f;

	/** Whether the trace found ground. */
	UPROPERTY( NotReplicated )
	bool IsValidOffset = false;
};

/**
 * Gives a building legs that reach from the foot sockets of a mesh down to the ground. It must be attached to that mesh.
 *
 * The component never traces by itself: the hologram traces at placement and hands the offsets to the building.
 */
UCLASS( ClassGroup = ( Custom ), meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRFactoryLegsComponent : public USceneComponent, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	UKRFactoryLegsComponent();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	/** Resets feet that are damaged or come from a save too old to trust. */
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override {}
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	/** Traces the ground under every foot, as if the building stood at actorTransform. Empty if the parent is no mesh. */
	TArray<FFeetOffset> TraceFeetOffsets( const FTransform& actorTransform, const AActor* actorToIgnore ) const;
	FFeetOffset TraceFootOffset( FName socketName, const FTransform& actorTransform, const AActor* actorToIgnore ) const;

	const TArray<FFeetOffset>& GetFeetOffsets() const { return mCachedFeetOffset; }
	void SetFeetOffsets( const TArray<FFeetOffset>& offsets ) { mCachedFeetOffset = offsets; }
	void ClearFeetOffsets() { mCachedFeetOffset.Empty(); }
	/** Gives every socket a foot at the height of the building's origin. */
	void SetFeetOffsetsToZero();

	/** Return the component's override, or else the value of the factory settings. */
	float GetMaxLegLength() const;
	UStaticMesh* GetLegMesh() const;
	UStaticMesh* GetFootMesh() const;

	/** Returns whether the legs are shown: there are feet, and one of them is further than mMinimumLegLength from the origin's height. */
	bool HasValidLegs() const;

	/** Appends a leg and a foot for every foot, relative to the actor. */
	void CreateLegInstances( TArray<FInstanceData>& out_instances ) const;
	void CreateFootInstanced( const FFeetOffset& foot, TArray<FInstanceData>& out_instances ) const;

protected:
	/** The foot sockets of the parent mesh: "foot_01", "foot_02" and so on. */
	UPROPERTY( EditDefaultsOnly, Category = "Legs" )
	TArray<FName> mLegSocketNames;

	UPROPERTY( EditDefaultsOnly, Category = "Legs" )
	TObjectPtr<UStaticMesh> mLegMeshOverride;

	UPROPERTY( EditDefaultsOnly, Category = "Legs" )
	TObjectPtr<UStaticMesh> mFootMeshOverride;

	UPROPERTY( EditDefaultsOnly, Category = "Legs" )
	FVector mLegScale = FVector::OneVector;

	/** 0 for the length of the factory settings. */
	UPROPERTY( EditDefaultsOnly, Category = "Legs" )
	float mMaxLegLengthOverride = 0.f;

	/** With -1, the legs are always shown. */
	UPROPERTY( EditDefaultsOnly, Category = "Legs" )
	float mMinimumLegLength = 40.f;

	UPROPERTY( SaveGame, Replicated )
	TArray<FFeetOffset> mCachedFeetOffset;

private:
	const UMeshComponent* GetParentMesh() const;
};
