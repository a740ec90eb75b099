/*
 * Keeps a ticking actor listed with the significance manager between BeginPlay and EndPlay, as
 * both the object and its own context, and removes it before the base class ends play.
 */
#include "World/KRFluffActor.h"

#include "KRBlueprintFunctionLibrary.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFluffActor )

AKRFluffActor::AKRFluffActor() { PrimaryActorTick.bCanEverTick = true; }

void AKRFluffActor::BeginPlay()
{
	Super::BeginPlay();
	UKRBlueprintFunctionLibrary::AddGenericTickObjectToSignificanceManager( this, this );
}

void AKRFluffActor::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	UKRBlueprintFunctionLibrary::RemoveGenericTickObjectFromSignificanceManager( this, this );
	Super::EndPlay( endPlayReason );
}
