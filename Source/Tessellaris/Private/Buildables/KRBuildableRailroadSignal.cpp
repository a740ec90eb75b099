#include "Buildables/KRBuildableRailroadSignal.h"

#include "Net/UnrealNetwork.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableRailroadSignal )

AKRBuildableRailroadSignal::AKRBuildableRailroadSignal()
{
	mSignalComponent = CreateDefaultSubobject<UKRColoredInstanceMeshProxy>( TEXT( "Signal Component" ) );
	mSignalComponent->SetupAttachment( RootComponent );
	mSignalComponent->SetCollisionProfileName( TEXT( "BuildingMesh" ) );
}

void AKRBuildableRailroadSignal::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableRailroadSignal, mAspect );
	DOREPLIFETIME( AKRBuildableRailroadSignal, mBlockValidation );
	DOREPLIFETIME( AKRBuildableRailroadSignal, mVisualState );
}
