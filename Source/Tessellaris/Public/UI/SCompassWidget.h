#pragma once

#include "Fonts/SlateFontInfo.h"
#include "UObject/WeakObjectPtr.h"
#include "Widgets/DeclarativeSyntaxSupport.h"
#include "Widgets/SLeafWidget.h"

class UKRCompassWidget;
struct FCompassEntry;

/** Paints the entries of a UKRCompassWidget: all effects below all icons, and on top the entry that shows its name. */
class TESSELLARIS_API SCompassWidget : public SLeafWidget
{
	// clang-format off
	SLATE_BEGIN_ARGS( SCompassWidget ) : _AnchorPoint( 0.5f, 0.5f ), _Width( 800.f ) {}
		SLATE_ARGUMENT( FVector2f, AnchorPoint )
		SLATE_ARGUMENT( float, Width )
	SLATE_END_ARGS()

	void Construct( const FArguments& arguments, UKRCompassWidget* owner );
	// clang-format on

protected:
	int32 OnPaint( const FPaintArgs& args, const FGeometry& geometry, const FSlateRect& cullingRect, FSlateWindowElementList& out_elements, int32 layer,
		const FWidgetStyle& widgetStyle, bool isParentEnabled ) const override;
	FVector2D ComputeDesiredSize( float layoutScaleMultiplier ) const override { return FVector2D( mWidth, 0.0 ); }

private:
	/** Returns the centre of the icon's top edge, in the widget's local space. */
	FVector2f GetEntryPosition( const FCompassEntry& entry, const FGeometry& geometry ) const;
	void DrawEntry( const FCompassEntry& entry, const FGeometry& geometry, FSlateWindowElementList& out_elements, int32 layer ) const;
	void DrawEntrySpecialEffect( const FCompassEntry& entry, const FGeometry& geometry, FSlateWindowElementList& out_elements, int32 layer ) const;
	/** Draws the label's background on the layer, and its text on the next one. Returns the last layer used. */
	int32 DrawEntryLabel( FCompassEntry& entry, const FGeometry& geometry, FSlateWindowElementList& out_elements, int32 layer ) const;
	/** Shapes and measures the entry's text at the scale that the entry has cached. */
	static void UpdateEntryTextRenderData( FCompassEntry& entry, const FSlateFontInfo& font );

	TWeakObjectPtr<UKRCompassWidget> mOwner;
	FVector2f mAnchorPoint = FVector2f::ZeroVector;
	float mWidth = 0.f;
	FSlateFontInfo mFont;
};
