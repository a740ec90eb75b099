#pragma once

#include "WheeledVehicles/KRDriveablePawn.h"
#include "KRPassengerSeat.generated.h"

class AKRVehicle;

/** A seat on a vehicle for a player who does not drive it. */
UCLASS()
class TESSELLARIS_API AKRPassengerSeat : public AKRDriveablePawn
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Tick( float deltaTime ) override;

	UFUNCTION( BlueprintPure, Category = "Seat" )
	AKRVehicle* GetOuterVehicle() const { return mOuterVehicle; }

	/** Called in each frame on the passenger's own machine. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Seat" )
	void UpdateCamera();

	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<AKRVehicle> mOuterVehicle;
};

/** Describes a passenger seat, for content. */
USTRUCT( BlueprintType )
struct FVehicleSeat
{
	GENERATED_BODY()

	UPROPERTY( EditDefaultsOnly, Category = "Seat" )
	TSubclassOf<AKRPassengerSeat> SeatClass = AKRPassengerSeat::StaticClass();

	UPROPERTY( EditDefaultsOnly, Category = "Seat" )
	FName SitSocket;

	UPROPERTY( EditDefaultsOnly, Category = "Seat" )
	bool IsVisible = false;

	UPROPERTY( EditDefaultsOnly, Category = "Seat" )
	TObjectPtr<UAnimSequence> SitAnimation;

	UPROPERTY( EditDefaultsOnly, Category = "Seat" )
	float DamageMultiplier = 0.f;

	UPROPERTY()
	TObjectPtr<AKRPassengerSeat> mSeatPawn;

	UPROPERTY()
	TObjectPtr<AKRCharacterPlayer> mCharacter;

	UPROPERTY()
	TObjectPtr<AController> mController;
};
