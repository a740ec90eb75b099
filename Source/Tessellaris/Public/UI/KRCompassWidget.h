#pragma once

#include "Components/Widget.h"
#include "Fonts/SlateFontInfo.h"
#include "UI/KRCompassEntry.h"
#include "KRCompassWidget.generated.h"

class AKRHUD;
class SCompassWidget;

/** The compass, as content places it in the HUD. It builds the SCompassWidget that draws the owning player's entries. */
UCLASS()
class TESSELLARIS_API UKRCompassWidget : public UWidget
{
	GENERATED_BODY()

public:
	void ReleaseSlateResources( bool releaseChildren ) override;

	/** Returns the entries of the owning HUD, or an empty list if there is no such HUD. */
	TArray<FCompassEntry>& GetCompassEntries();
	AKRHUD* GetOwningHUD() const;
	/** Returns whether the owning HUD is in one of the modes that hide it. */
	bool ShouldHideCompass() const;

	/** Where the centre of the strip lies, as shares of the widget's width and height. */
	UPROPERTY( EditAnywhere, Category = "Compass" )
	FVector2f CompassAnchorPoint = FVector2f( 0.5f, 0.5f );

	UPROPERTY( EditAnywhere, Category = "Compass" )
	float CompassWidth = 800.f;

	/** The font of the label. */
	UPROPERTY( EditAnywhere, Category = "Compass" )
	FSlateFontInfo FontInfo;

protected:
	TSharedRef<SWidget> RebuildWidget() override;

private:
	TSharedPtr<SCompassWidget> mCompass;
	TArray<FCompassEntry> mNoEntries;
};
