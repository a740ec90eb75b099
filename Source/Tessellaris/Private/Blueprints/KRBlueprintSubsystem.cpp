#include "Blueprints/KRBlueprintSubsystem.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Buildables/KRBuildable.h"
#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRBlueprintSubsystem)

AKRBlueprintSubsystem* AKRBlueprintSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mBlueprintSubsystem ); }

AKRBlueprintSubsystem* AKRBlueprintSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mBlueprintSubsystem );
}

void AKRBlueprintSubsystem::AddBlueprintDescriptor( UKRBlueprintDescriptor* descriptor )
{
	mAllBlueprintDescriptors.AddUnique( descriptor );
	OnBlueprintDescriptorUpdated.Broadcast( descriptor );
}

void AKRBlueprintSubsystem::SetActiveBlueprintHologramDescriptor( UKRBlueprintDescriptor* descriptor )
{
	mActiveBlueprintDescriptor = UKRBlueprintDescriptor::RequireBuildable( descriptor );
}
