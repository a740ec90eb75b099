#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildableDecor.generated.h"

/** A building that only looks nice. */
UCLASS()
class TESSELLARIS_API AKRBuildableDecor : public AKRBuildable
{
	GENERATED_BODY()

public:
	AKRBuildableDecor( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	UFUNCTION( BlueprintPure, Category = "Decor" )
	UStaticMesh* GetDecorMesh() const { return mDecorMesh; }
	/** Only stores the mesh. Clients receive it once, so set it before the spawn is finished. */
	void SetDecorMesh( UStaticMesh* mesh ) { mDecorMesh = mesh; }

private:
	UPROPERTY( SaveGame, Replicated )
	TObjectPtr<UStaticMesh> mDecorMesh;
};
