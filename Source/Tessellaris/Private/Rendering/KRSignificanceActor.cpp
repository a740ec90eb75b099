/*
 * Registers the actor for static significance when play begins and removes it when play ends, both
 * only if bIsStatic is set, so the flag must not change in between.
 */
#include "Rendering/KRSignificanceActor.h"

#include "KRBlueprintFunctionLibrary.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSignificanceActor )

AKRSignificanceActor::AKRSignificanceActor() { PrimaryActorTick.bCanEverTick = true; }

void AKRSignificanceActor::BeginPlay()
{
	Super::BeginPlay();
	if( bIsStatic )
	{
		UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
	}
}

void AKRSignificanceActor::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	if( bIsStatic )
	{
		UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	}
}
