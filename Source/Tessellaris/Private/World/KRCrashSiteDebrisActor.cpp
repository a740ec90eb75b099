/*
 * Shows a static debris mesh whose nearby effects start when the actor gains significance and stop
 * when it loses it. BeginPlay registers the actor for significance, and EndPlay removes it again.
 */
#include "World/KRCrashSiteDebrisActor.h"

#include "Components/StaticMeshComponent.h"
#include "KRBlueprintFunctionLibrary.h"
#include "World/KRCrashSiteDebris.h"
#include "World/KRNearbyEffects.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCrashSiteDebrisActor )

AKRCrashSiteDebrisActor::AKRCrashSiteDebrisActor()
{
	PrimaryActorTick.bCanEverTick = false;
	mMesh = CreateDefaultSubobject<UStaticMeshComponent>( TEXT( "Mesh" ) );
	mMesh->SetMobility( EComponentMobility::Static );
	RootComponent = mMesh;
}

void AKRCrashSiteDebrisActor::BeginPlay()
{
	// Registration and colour data come before Super::BeginPlay, so both calls are done when the
	// Blueprint event for BeginPlay runs.
	UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
	UKRBlueprintFunctionLibrary::ApplyDefaultColorPrimitiveData( this );
	Super::BeginPlay();
}

void AKRCrashSiteDebrisActor::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	Super::EndPlay( endPlayReason );
}

void AKRCrashSiteDebrisActor::GainedSignificance_Implementation() { KRNearbyEffects::Start( *this ); }
void AKRCrashSiteDebrisActor::LostSignificance_Implementation() { KRNearbyEffects::Stop( *this ); }
