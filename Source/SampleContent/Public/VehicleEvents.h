#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "VehicleEvents.generated.h"

class AActor;
class AKRBuildableDockingStation;
class AKRCharacterPlayer;
class AKRPipeBuilderTrail;
class AKRVehicle;
class UBoxComponent;
class UMaterialInterface;
struct FInventoryStack;
struct FUseState;

/** The bodies of the events that the vehicles, their station and the thornbush answer. */
UCLASS()
class SAMPLECONTENT_API UVehicleEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static FLinearColor GetMapColor( AKRVehicle* vehicle ) { return FLinearColor( 0.8f, 0.6f, 0.2f ); }

	/** Makes the component named BenchBox the box at which players use the vehicle's workbench. */
	UFUNCTION()
	static void FindWorkBenchBox( AKRVehicle* vehicle );

	/** Opens the vehicle's workbench if the player looks at that, puts an overturned vehicle back on its wheels, and otherwise lets him in. */
	UFUNCTION()
	static void Use( AKRVehicle* vehicle, AKRCharacterPlayer* player, const FUseState& state );
	UFUNCTION()
	static FText DescribeUse( const AKRVehicle* vehicle, AKRCharacterPlayer* player, const FUseState& state );

	/** Adds the item that the gig was before it was unfolded, also while building is free, because it was made at a bench. */
	UFUNCTION()
	static void RefundFoldedGig( const AKRVehicle* vehicle, TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled );

	/** Tells the trail when the build effect of its current pipeline has ended. */
	UFUNCTION()
	static void EndBuildEffect( AKRPipeBuilderTrail* trail, float deltaSeconds );

	/** Returns the component named DockArea. */
	UFUNCTION()
	static UBoxComponent* FindDockArea( AKRBuildableDockingStation* station );
	UFUNCTION()
	static FLinearColor GetStationMapColor( AKRBuildableDockingStation* station ) { return FLinearColor( 0.9f, 0.8f, 0.3f ); }
	UFUNCTION()
	static UMaterialInterface* GetStationCompassMaterial( AKRBuildableDockingStation* station );

	UFUNCTION()
	static float GetThornbushThreshold( AActor* bush ) { return 300.f; }
};
