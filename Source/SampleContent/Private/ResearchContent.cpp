#include "ResearchContent.h"

#include "Buildables/KRBuildableResearchStation.h"
#include "Components/StaticMeshComponent.h"
#include "Progression/KRResearchMachine.h"
#include "Progression/KRSchematic.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( ResearchContent )

TSubclassOf<UKRSchematic> UResearchEvents::GetNodeSchematic( USchematicResearchNode* node ) { return node->mSchematic; }

void UResearchEvents::ConnectSpecimen( AKRBuildableResearchStation* desk )
{
	UKRResearchMachine* const Machine = desk->FindComponentByClass<UKRResearchMachine>();
	Machine->SetResearchMeshComponent( FindObject<UStaticMeshComponent>( desk, TEXT( "Specimen" ) ) );
	// The machine has begun play before its building, and may already have picked the mesh of an ongoing research.
	Machine->OnRep_ResearchMesh();
}
