/*
 * Replicates a marker with its map text and registers it as a player representation, which is
 * withdrawn when play ends.
 */
#include "Character/KRDeathMarker.h"

#include "Components/SceneComponent.h"
#include "Engine/Texture2D.h"
#include "Materials/MaterialInterface.h"
#include "Net/UnrealNetwork.h"
#include "Representation/KRCharacterPlayerRepresentation.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDeathMarker )

AKRDeathMarker::AKRDeathMarker()
{
	bReplicates = true;
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
}

void AKRDeathMarker::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// Runs for every end reason, so unloading a level withdraws it as destruction does.
	RemoveAsRepresentation();
	Super::EndPlay( endPlayReason );
}

void AKRDeathMarker::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	// Without the parent's call, the properties it registers would not replicate.
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRDeathMarker, mMapText );
}

bool AKRDeathMarker::AddAsRepresentation() { return AddAsRepresentationOfClass( UKRCharacterPlayerRepresentation::StaticClass() ) != nullptr; }
