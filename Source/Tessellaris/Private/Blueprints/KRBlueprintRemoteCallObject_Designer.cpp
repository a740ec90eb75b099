// What players ask of a designer.

#include "Blueprints/KRBlueprintRemoteCallObject.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Player/KRPlayerController.h"

// TODO(Blueprints): saving, loading and clearing the designer.
void UKRBlueprintRemoteCallObject::Server_SaveBlueprintInDesigner_Implementation( AKRBuildableBlueprintDesigner* designer, AKRPlayerController* controller,
	const FBlueprintRecord& record, const FBlueprintCategoryRecord& categoryRecord, const FBlueprintSubCategoryRecord& subCategoryRecord )
{}

void UKRBlueprintRemoteCallObject::Server_LoadBlueprintInDesigner_Implementation(
	AKRBuildableBlueprintDesigner* designer, AKRPlayerController* controller, const FString& blueprintName )
{}

void UKRBlueprintRemoteCallObject::Server_ClearBlueprintDesigner_Implementation( AKRBuildableBlueprintDesigner* designer, AKRPlayerController* controller ) {}
