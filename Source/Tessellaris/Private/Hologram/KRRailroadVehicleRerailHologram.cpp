#include "Hologram/KRRailroadVehicleRerailHologram.h"

#include "Components/SceneComponent.h"
#include "Railroad/KRRailroadVehicle.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadVehicleRerailHologram )

AKRRailroadVehicleRerailHologram::AKRRailroadVehicleRerailHologram()
{
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	RootComponent->SetMobility( EComponentMobility::Static );
}

void AKRRailroadVehicleRerailHologram::Setup( AKRRailroadVehicle* vehicle, UStaticMesh* mesh ) { mVehicle = vehicle; }
