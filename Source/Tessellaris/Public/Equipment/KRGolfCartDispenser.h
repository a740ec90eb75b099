#pragma once

#include "Equipment/KREquipment.h"
#include "KRGolfCartDispenser.generated.h"

class UMaterialInterface;

/** Why a cart could not be placed. */
UENUM( BlueprintType )
enum class EGolfCartPlacementError : uint8
{
	ERROR_InvalidPlacement,
	ERROR_Clearance, // A vehicle stands in the way.
};

/** Hand equipment that unfolds a small vehicle in front of the player. Each vehicle uses up one item. */
UCLASS()
class TESSELLARIS_API AKRGolfCartDispenser : public AKREquipment
{
	GENERATED_BODY()

public:
	AKRGolfCartDispenser();

	void BeginPlay() override;

	/** Asks the server for a vehicle at the place that the player aims at. */
	UFUNCTION( BlueprintCallable, Category = "Golf Cart" )
	void SpawnGolfCart();
	/** Gives the place that the player aims at, within mCartPlacementDistance, and his own rotation. Returns false without a player. */
	UFUNCTION( BlueprintCallable, Category = "Golf Cart" )
	bool TraceForPlacementLocation( FVector& out_location, FRotator& out_rotation );
	/** Puts a material on all meshes, to preview the placement. */
	UFUNCTION( BlueprintCallable, Category = "Golf Cart" )
	void SetMaterial( UMaterialInterface* material );

protected:
	void HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent ) override;

	/** Called on the server. Gives the vehicle to the player. */
	UFUNCTION( BlueprintNativeEvent, Category = "Golf Cart" )
	void ConfigureSpawnedGolfCart( AActor* vehicle );
	/** Called on the player's machine. */
	UFUNCTION( BlueprintNativeEvent, Category = "Golf Cart" )
	void OnFailedPlacement( EGolfCartPlacementError reason );

	/** The size of the box that must be free of vehicles. */
	UPROPERTY( EditDefaultsOnly, Category = "Golf Cart" )
	FVector mCartPlacementClearance = FVector( 120.0, 80.0, 100.0 );

	UPROPERTY( EditDefaultsOnly, Category = "Golf Cart" )
	float mCartPlacementDistance = 500.f;

	UPROPERTY( EditDefaultsOnly, Category = "Golf Cart" )
	TSubclassOf<AActor> mGolfCartClass;

	/** The materials for SetMaterial. */
	UPROPERTY( BlueprintReadOnly, Category = "Golf Cart" )
	TObjectPtr<UMaterialInterface> mValidPlacementMaterial;

	UPROPERTY( BlueprintReadOnly, Category = "Golf Cart" )
	TObjectPtr<UMaterialInterface> mInvalidPlacementMaterial;

private:
	/** Is ignored unless the dispenser is in the player's hands. */
	UFUNCTION( Server, Reliable )
	void Server_SpawnGolfCart( FVector location, FRotator rotation );
	UFUNCTION( Client, Reliable )
	void Client_OnFailedPlacement( EGolfCartPlacementError reason );

	bool IsVehicleInTheWay( const FVector& location, const FRotator& rotation ) const;
};
