/*
 * Paints a compass strip of icons, with optional effects behind them and a text label on one
 * entry. OnPaint takes the entries from the owning widget on each paint and sorts them into
 * layers: effects lowest, then icons, then the named entry with its label. GetEntryPosition gives
 * the place that icon, effect and label all start from. Shaped label text is stored in the entry
 * and renewed when it is marked invalid or the scale changes.
 */
#include "UI/SCompassWidget.h"

#include "Brushes/SlateRoundedBoxBrush.h"
#include "Framework/Application/SlateApplication.h"
#include "Rendering/DrawElements.h"
#include "Rendering/SlateRenderer.h"
#include "UI/KRCompassWidget.h"

namespace CompassPainting
{
	constexpr float MinVisibleAlpha = 0.001f;
	/** How far the label reaches up into an icon of scale 1. */
	constexpr float LabelOverlap = 17.f;
	constexpr float LabelPadding = 5.f;
	constexpr float LabelCornerRadius = 7.5f;
	constexpr float LabelBackgroundAlpha = 0.75f;

	static FVector2f GetImageSize( const FSlateBrush& brush ) { return FVector2f( float( brush.ImageSize.X ), float( brush.ImageSize.Y ) ); }

	static FLinearColor GetTint( const FCompassEntry& entry ) { return FLinearColor( 1.f, 1.f, 1.f, entry.Alpha ); }

	/** Returns the place of an element, given the centre of its top edge. */
	static FPaintGeometry HangBelow( const FGeometry& geometry, const FVector2f& topCentre, const FVector2f& size )
	{
		return geometry.ToPaintGeometry( size, FSlateLayoutTransform( FVector2f( topCentre.X - size.X / 2.f, topCentre.Y ) ) );
	}
}

// The owner must not be null here, as its font is read at once. It may be gone later, in which
// case OnPaint draws nothing.
void SCompassWidget::Construct( const FArguments& arguments, UKRCompassWidget* owner )
{
	mOwner = owner;
	mAnchorPoint = arguments._AnchorPoint;
	mWidth = arguments._Width;
	mFont = owner->FontInfo;
}

int32 SCompassWidget::OnPaint( const FPaintArgs& args, const FGeometry& geometry, const FSlateRect& cullingRect, FSlateWindowElementList& out_elements,
	int32 layer, const FWidgetStyle& widgetStyle, bool isParentEnabled ) const
{
	UKRCompassWidget* const Owner = mOwner.Get();
	if( !Owner || Owner->ShouldHideCompass() )
	{
		return layer;
	}

	TArray<FCompassEntry>& Entries = Owner->GetCompassEntries();
	int32 NextEffectLayer = layer;
	// One effect layer is reserved per entry, so that no effect covers an icon. With 3 entries and
	// layer 10, effects use 10 to 12 and icons start at 13; if all are visible and one is named,
	// its icon gets 15 and its label 16 and 17.
	int32 NextIconLayer = layer + Entries.Num();
	int32 LastIconLayer = layer;
	FCompassEntry* NamedEntry = nullptr;
	for( FCompassEntry& Entry : Entries )
	{
		if( Entry.Alpha <= CompassPainting::MinVisibleAlpha )
		{
			continue;
		}
		if( Entry.bHasEffect && Entry.bEffectVisible )
		{
			DrawEntrySpecialEffect( Entry, geometry, out_elements, NextEffectLayer++ );
		}
		if( Entry.bShouldShowName )
		{
			// Held back until the loop is over, so that its icon and label lie above the other
			// icons. The pointer leads into the array, which must not be resized before the label
			// is drawn.
			NamedEntry = &Entry;
		}
		else
		{
			LastIconLayer = NextIconLayer++;
			DrawEntry( Entry, geometry, out_elements, LastIconLayer );
		}
	}
	if( !NamedEntry )
	{
		return LastIconLayer;
	}

	DrawEntry( *NamedEntry, geometry, out_elements, NextIconLayer );
	const bool HasLabel = NamedEntry->bCanShowName && !NamedEntry->Text.IsEmpty();
	// The result is the highest layer used, which the caller needs to paint above the compass.
	return HasLabel ? DrawEntryLabel( *NamedEntry, geometry, out_elements, NextIconLayer + 1 ) : NextIconLayer;
}

FVector2f SCompassWidget::GetEntryPosition( const FCompassEntry& entry, const FGeometry& geometry ) const
{
	const FVector2f Centre = mAnchorPoint * geometry.GetLocalSize();
	// Offset runs from 0 at the left end of the strip to 1 at the right, and values outside stick
	// to the ends. With a geometry 1000 wide, an anchor X of 0.5, mWidth 600 and Offset 0.25, X is
	// 500 - 300 + 150 = 350.
	const float X = Centre.X - mWidth / 2.f + FMath::Clamp( entry.Offset, 0.f, 1.f ) * mWidth;
	// This is the top edge of the icon: a HeightAlignment of 0 hangs it below the anchor, -0.5
	// centres it there and -1 puts it above.
	return FVector2f( X, Centre.Y + entry.HeightAlignment * CompassPainting::GetImageSize( entry.Brush ).Y * entry.Scale );
}

void SCompassWidget::DrawEntry( const FCompassEntry& entry, const FGeometry& geometry, FSlateWindowElementList& out_elements, int32 layer ) const
{
	using namespace CompassPainting;

	const FPaintGeometry Place = HangBelow( geometry, GetEntryPosition( entry, geometry ), GetImageSize( entry.Brush ) * entry.Scale );
	FSlateDrawElement::MakeBox( out_elements, layer, Place, &entry.Brush, ESlateDrawEffect::None, GetTint( entry ) );
}

void SCompassWidget::DrawEntrySpecialEffect( const FCompassEntry& entry, const FGeometry& geometry, FSlateWindowElementList& out_elements, int32 layer ) const
{
	using namespace CompassPainting;

	// The effect has the same centre as the icon, but is not scaled with it.
	const FVector2f Size = GetImageSize( entry.EffectBrush );
	// An icon 32 high at scale 1.5 takes 48; an effect 64 high then starts ( 48 - 64 ) / 2 = -8,
	// that is 8 above the icon, and both have their centre 24 below the icon's top.
	const FVector2f Top = GetEntryPosition( entry, geometry ) + FVector2f( 0.f, ( GetImageSize( entry.Brush ).Y * entry.Scale - Size.Y ) / 2.f );
	FSlateDrawElement::MakeBox( out_elements, layer, HangBelow( geometry, Top, Size ), &entry.EffectBrush, ESlateDrawEffect::None, GetTint( entry ) );
}

int32 SCompassWidget::DrawEntryLabel( FCompassEntry& entry, const FGeometry& geometry, FSlateWindowElementList& out_elements, int32 layer ) const
{
	using namespace CompassPainting;

	if( !entry.bTextRenderDataValid || entry.CachedTextScale != geometry.Scale )
	{
		// Must be set before the update, which shapes the text at this scale.
		entry.CachedTextScale = geometry.Scale;
		UpdateEntryTextRenderData( entry, mFont );
	}
	// The text was measured at the geometry's scale, and the paint geometry applies that scale
	// again. At scale 2, a measured width of 120 is 60 in local units.
	const FVector2f TextSize = entry.CachedTextSize / geometry.Scale;
	// For an icon 64 high at scale 0.5, the label starts ( 64 - 17 ) * 0.5 = 23.5 below the icon's
	// top, so it covers the lowest 8.5 of its 32.
	const FVector2f Top = GetEntryPosition( entry, geometry ) + FVector2f( 0.f, ( GetImageSize( entry.Brush ).Y - LabelOverlap ) * entry.Scale );

	// White, so that the tint passed to MakeBox alone sets the colour.
	static const FSlateRoundedBoxBrush Background( FLinearColor::White, LabelCornerRadius );
	const FPaintGeometry BackgroundPlace = HangBelow( geometry, Top, TextSize + FVector2f( LabelPadding, LabelPadding ) * 2.f );
	FSlateDrawElement::MakeBox(
		out_elements, layer, BackgroundPlace, &Background, ESlateDrawEffect::None, FLinearColor( 0.f, 0.f, 0.f, LabelBackgroundAlpha ) );
	if( !entry.CachedGlyphs.IsValid() )
	{
		return layer;
	}

	const FPaintGeometry TextPlace = HangBelow( geometry, Top + FVector2f( 0.f, LabelPadding ), TextSize );
	FSlateDrawElement::MakeShapedText(
		out_elements, layer + 1, TextPlace, entry.CachedGlyphs.ToSharedRef(), ESlateDrawEffect::None, FLinearColor::White, FLinearColor::Black );
	return layer + 1;
}

void SCompassWidget::UpdateEntryTextRenderData( FCompassEntry& entry, const FSlateFontInfo& font )
{
	const FString Text = entry.Text.ToString();
	const TSharedRef<FSlateFontCache> FontCache = FSlateApplication::Get().GetRenderer()->GetFontCache();
	entry.CachedGlyphs = FontCache->ShapeBidirectionalText(
		Text, font, entry.CachedTextScale, TextBiDi::ComputeBaseDirection( Text ), ETextShapingMethod::Auto );
	entry.CachedTextSize = FVector2f( float( entry.CachedGlyphs->GetMeasuredWidth() ), float( entry.CachedGlyphs->GetMaxTextHeight() ) );
	entry.bTextRenderDataValid = true;
}
