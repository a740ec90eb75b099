#include "Tests/KRBuildableSpawnStrategy.h"

#include "Buildables/KRBuildable.h"
#include "Progression/KRRecipe.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableSpawnStrategy )

bool UKRBuildableSpawnStrategy::K2_IsCompatibleWith_Implementation( AKRBuildable* buildable ) const { return true; }

void UKRBuildableSpawnStrategy::PreSpawnBuildable( AKRBuildable* buildable )
{
	if( mBuiltWithRecipe )
	{
		buildable->SetBuiltWithRecipe( mBuiltWithRecipe );
	}
	if( mPlayBuildEffect )
	{
		buildable->PlayBuildEffects( buildable );
	}
}
