#pragma once

#include "CoreMinimal.h"
#include "UObject/Interface.h"
#include "KRActorRepresentationInterface.generated.h"

class AKRActorRepresentationManager;
class UKRActorRepresentation;
class UMaterialInterface;
class UTexture2D;

/** The kinds of entries on the map and the compass. Players filter by them. */
UENUM( BlueprintType )
enum class ERepresentationType : uint8
{
	RT_Default,
	RT_Beacon,
	RT_Crate,
	RT_Hub,
	RT_Ping,
	RT_Player,
	RT_RadarTower,
	RT_Resource,
	RT_SpaceElevator,
	RT_StartingPod,
	RT_Train,
	RT_TrainStation,
	RT_Vehicle,
	RT_VehicleDockingStation,
	RT_DronePort,
	RT_Drone,
	RT_MapMarker,
	RT_Stamp,
	RT_Portal,
	RT_DeathCrate,
	RT_DismantleCrate,
};

/** How an actor clears the map's fog around itself. */
UENUM( BlueprintType )
enum class EFogOfWarRevealType : uint8
{
	FOWRT_None,
	FOWRT_Static,
	FOWRT_StaticNoGradient,
	FOWRT_Dynamic,
};

/** From how far away the compass shows an actor. */
UENUM( BlueprintType )
enum class ECompassViewDistance : uint8
{
	CVD_Off,
	CVD_Near,
	CVD_Mid,
	CVD_Far,
	CVD_Always,
};

UINTERFACE( BlueprintType, meta=(CannotImplementInterfaceInBlueprint) )
class TESSELLARIS_API UKRActorRepresentationInterface : public UInterface
{
	GENERATED_BODY()
};

/**
 * An actor that appears on the map and the compass. Its representation copies these answers.
 *
 * The default answers describe an actor that stands still, is always shown, clears no fog and cannot be edited by players.
 */
class TESSELLARIS_API IKRActorRepresentationInterface
{
	GENERATED_BODY()

public:
	// These three do nothing and return false without authority or without a representation manager.
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual bool AddAsRepresentation();
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual bool UpdateRepresentation();
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual bool RemoveAsRepresentation();

	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual bool IsActorStatic() { return true; }
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual FVector GetRealActorLocation();
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual FRotator GetRealActorRotation() { return FRotator::ZeroRotator; }
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual UTexture2D* GetActorRepresentationTexture() { return nullptr; }
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual UMaterialInterface* GetActorRepresentationCompassMaterial() { return nullptr; }
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual FText GetActorRepresentationText() { return FText::GetEmpty(); }
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual void SetActorRepresentationText( const FText& newText ) {}
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual FLinearColor GetActorRepresentationColor() { return FLinearColor::White; }
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual void SetActorRepresentationColor( FLinearColor newColor ) {}
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual ERepresentationType GetActorRepresentationType() { return ERepresentationType::RT_Default; }
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual bool GetActorShouldShowInCompass() { return true; }
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual bool GetActorShouldShowOnMap() { return true; }
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual EFogOfWarRevealType GetActorFogOfWarRevealType() { return EFogOfWarRevealType::FOWRT_None; }
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual float GetActorFogOfWarRevealRadius() { return 0.f; }
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual ECompassViewDistance GetActorCompassViewDistance() { return ECompassViewDistance::CVD_Always; }
	UFUNCTION( BlueprintCallable, Category = "Representation" )
	virtual void SetActorCompassViewDistance( ECompassViewDistance compassViewDistance ) {}

protected:
	/** Does the work of AddAsRepresentation for an actor with a representation class of its own. Returns the new representation, or null. */
	UKRActorRepresentation* AddAsRepresentationOfClass( UClass* representationClass );
};
