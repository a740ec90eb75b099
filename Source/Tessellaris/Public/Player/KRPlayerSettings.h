#pragma once

#include "CoreMinimal.h"
#include "Engine/DeveloperSettings.h"
#include "KRPlayerSettings.generated.h"

/** The colours by which players know each other. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPlayerColorData
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Color" )
	FLinearColor PingColor = FLinearColor( 0.f, 0.f, 0.f, 0.f );

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Color" )
	FLinearColor NametagColor = FLinearColor( 0.f, 0.f, 0.f, 0.f );

	friend bool operator==( const FPlayerColorData& A, const FPlayerColorData& B ) { return A.PingColor == B.PingColor && A.NametagColor == B.NametagColor; }
};

/** What every player gets. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="Player Settings") )
class TESSELLARIS_API UKRPlayerSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	/** Handed out in their order. */
	UPROPERTY( config, EditAnywhere, Category = "Color" )
	TArray<FPlayerColorData> mPlayerColors;
};
