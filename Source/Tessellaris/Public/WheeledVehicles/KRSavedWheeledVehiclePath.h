#pragma once

#include "GameFramework/Info.h"
#include "Save/KRSaveInterface.h"
#include "Templates/SubclassOf.h"
#include "KRSavedWheeledVehiclePath.generated.h"

class AKRDrivingTargetList;
class AKRWheeledVehicle;
class UKRItemDescriptor;

/** A path that a player has saved under a name, for any vehicle to load. Its list is shared by all vehicles that drive it. */
UCLASS()
class TESSELLARIS_API AKRSavedWheeledVehiclePath : public AInfo, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	/** The longest name in characters. The rest of a longer one is cut off. */
	static constexpr int32 MaxNameLength = 256;

	AKRSavedWheeledVehiclePath();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	bool ShouldSave_Implementation() const override { return true; }
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	void SetUserCount( int32 userCount );

	UPROPERTY( SaveGame, Replicated, BlueprintReadOnly, Category = "Path" )
	FString mPathName;

	/** Only older saves hold it. It moves to the list after loading. */
	UPROPERTY( SaveGame )
	TSubclassOf<AKRWheeledVehicle> mOriginalVehicleType;

	UPROPERTY( SaveGame, Replicated, BlueprintReadOnly, Category = "Path" )
	TObjectPtr<AKRDrivingTargetList> mTargetList;

	/** How many vehicles drive the path. */
	UPROPERTY( Replicated, BlueprintReadOnly, Category = "Path" )
	int32 mUserCount = 0;

	UPROPERTY( Replicated, BlueprintReadOnly, Category = "Path" )
	bool mIsInUse = false;

	// The rest describes the path to the vehicle that searched for paths last, on the machine that searched.

	/** The distance from the vehicle to the nearest point of the path. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Path" )
	float mDistanceFromVehicle = 0.f;

	UPROPERTY( Transient, BlueprintReadOnly, Category = "Path" )
	bool mIsInUseByThisVehicle = false;

	/** How many items of mFuelType a lap costs. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Path" )
	float mFuelConsumptionPerTrip = 0.f;

	/** The fuel that the vehicle burns. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Path" )
	TSubclassOf<UKRItemDescriptor> mFuelType;
};
