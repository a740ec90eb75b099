#pragma once

#include "Representation/KRActorRepresentation.h"
#include "KRWarningIndicatorRepresentation.generated.h"

/** A representation whose compass entry turns into a blinking warning while its actor is in trouble. The server decides, and clients receive the result. */
UCLASS( Abstract )
class TESSELLARIS_API UKRWarningIndicatorRepresentation : public UKRActorRepresentation
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void SetupActorRepresentation( AActor* realActor, bool isLocal, float lifeSpan = 0.f ) override;
	void UpdateActorRepresentation() override;
	void UpdateRepresentationCompassMaterial( UMaterialInstanceDynamic* compassMaterialInstance, APlayerController* ownerPlayerController ) const override;

	UFUNCTION( BlueprintPure, Category = "Representation" )
	bool IsWarningIndicatorVisible() const { return mIsWarningVisible; }
	UFUNCTION( BlueprintPure, Category = "Representation" )
	FLinearColor GetWarningIndicatorColor() const { return mWarningIndicatorColor; }

protected:
	/** Returns whether the actor is in trouble. The colour starts as the default one, and is replaced if the settings list one for that trouble. */
	virtual bool IsWarningIndicatorVisible( const AActor* realActor, FLinearColor& out_warningColor ) const
		PURE_VIRTUAL( UKRWarningIndicatorRepresentation::IsWarningIndicatorVisible, return false; );

	/** Replaces the colour if the map lists one for the key. */
	template<typename KeyType> static void FindWarningColor( const TMap<KeyType, FLinearColor>& colors, KeyType key, FLinearColor& out_warningColor )
	{
		if( const FLinearColor* const Color = colors.Find( key ) )
		{
			out_warningColor = *Color;
		}
	}

private:
	void UpdateWarning();

	UPROPERTY( Replicated )
	bool mIsWarningVisible = false;

	UPROPERTY( Replicated )
	FLinearColor mWarningIndicatorColor = FLinearColor::Transparent;
};
