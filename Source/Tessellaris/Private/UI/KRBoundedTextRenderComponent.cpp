/*
 * Renders a text component whose glyphs are cut to a bounding box. The proxy's constructor copies
 * text, font, layout and box from the component, so that CreateRenderThreadResources can later
 * build the geometry on the render thread without touching the component. Each glyph is clipped
 * and then added as four vertices and six indices, and neighbors with the same texture share a
 * batch.
 */
#include "UI/KRBoundedTextRenderComponent.h"

#include "Components/BoxComponent.h"
#include "Engine/Font.h"
#include "Materials/Material.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBoundedTextRenderComponent )

FPrimitiveSceneProxy* UKRBoundedTextRenderComponent::CreateSceneProxy() { return new FBoundedTextRenderSceneProxy( *this ); }

static FBoundedTextLayout::EAlignment ConvertAlignment( EHorizTextAligment alignment )
{
	using EAlignment = FBoundedTextLayout::EAlignment;
	return alignment == EHTA_Center ? EAlignment::Center : alignment == EHTA_Right ? EAlignment::End : EAlignment::Start;
}

static FBoundedTextLayout::EAlignment ConvertAlignment( EVerticalTextAligment alignment )
{
	using EAlignment = FBoundedTextLayout::EAlignment;
	return alignment == EVRTA_TextCenter ? EAlignment::Center : alignment == EVRTA_TextBottom ? EAlignment::End : EAlignment::Start;
}

/** Returns the component's material if it can be used on a surface, else the engine's default material. */
static const UMaterialInterface* ChooseTextMaterial( const UMaterialInterface* material )
{
	// The domain is a property of the base material, so a material instance is judged by its
	// parent.
	const UMaterial* const BaseMaterial = material ? material->GetMaterial() : nullptr;
	return BaseMaterial && BaseMaterial->MaterialDomain == MD_Surface ? material : UMaterial::GetDefaultMaterial( MD_Surface );
}

FBoundedTextRenderSceneProxy::FBoundedTextRenderSceneProxy( const UKRBoundedTextRenderComponent& component )
	: mText( component.Text.ToString() )
	, mFont( component.Font )
	, mMaterial( ChooseTextMaterial( component.TextMaterial ) )
	, mTextColor( component.TextRenderColor )
{
	// With a WorldSize of 52 and an InvDefaultSize of 1/26 the scale is 2, and an XScale of 1.5
	// then gives 3.
	const float Scale = component.WorldSize * component.InvDefaultSize;
	mLayout.Horizontal = ConvertAlignment( component.HorizontalAlignment.GetValue() );
	mLayout.Vertical = ConvertAlignment( component.VerticalAlignment.GetValue() );
	mLayout.XScale = component.XScale * Scale;
	mLayout.YScale = component.YScale * Scale;
	mLayout.HorizontalSpacing = component.HorizSpacingAdjust;
	mLayout.VerticalSpacing = component.VertSpacingAdjust;
	if( const UBoxComponent* const Box = component.GetBoundingBox(); IsValid( Box ) )
	{
		// A mirrored box has a negative scale.
		mBox.HalfExtent = Box->GetScaledBoxExtent().GetAbs();
		mBox.TextOffsetY = float( component.GetRelativeLocation().Y );
		mBox.TextOffsetZ = float( component.GetRelativeLocation().Z );
	}
}

void FBoundedTextRenderSceneProxy::CreateRenderThreadResources()
{
	TArray<FBoundedTextGlyph> Glyphs = LayOutBoundedText( mText, mFont.Get(), mLayout );
	// Text beyond the limit is cut off at the end. The limit must not exceed 16384 glyphs, as four
	// vertices each then use up the range of the 16-bit indices.
	Glyphs.SetNum( FMath::Min( Glyphs.Num(), MaxNumGlyphs ) );
	mVertices.Reserve( 4 * Glyphs.Num() );
	mIndices.Reserve( 6 * Glyphs.Num() );
	for( FBoundedTextGlyph& Glyph : Glyphs )
	{
		ClipBoundedTextGlyph( Glyph, mBox );
		AddGlyph( Glyph );
	}
}

void FBoundedTextRenderSceneProxy::AddGlyph( const FBoundedTextGlyph& glyph )
{
	// Only the last batch is compared, because a batch is one unbroken range of indices. Textures
	// 0, 1, 0 therefore make three batches.
	if( mTextBatches.IsEmpty() || mTextBatches.Last().TextureIndex != glyph.TextureIndex )
	{
		mTextBatches.Add( { mIndices.Num(), 0, mVertices.Num(), 0, glyph.TextureIndex } );
	}
	const int32 FirstVertex = mVertices.Num();
	for( const FVector2f Corner : { FVector2f( 0.f, 0.f ), FVector2f( 1.f, 0.f ), FVector2f( 0.f, 1.f ), FVector2f( 1.f, 1.f ) } )
	{
		const FVector2f Point = glyph.Min + ( glyph.Max - glyph.Min ) * Corner;
		// Right and down in the glyph's plane are minus Y and minus Z in the component's space.
		mVertices.Add( { FVector3f( 0.f, -Point.X, -Point.Y ), glyph.TextureMin + glyph.TextureSize * Corner } );
	}
	// Two triangles with the same winding share the edge from corner 1 to corner 2. The second
	// glyph gets 4, 5, 6, 5, 7, 6.
	for( const int32 Corner : { 0, 1, 2, 1, 3, 2 } )
	{
		mIndices.Add( uint16( FirstVertex + Corner ) );
	}
	mTextBatches.Last().NumVertices += 4;
	mTextBatches.Last().NumIndices += 6;
}
