/*
 * Describes the look of text, buttons, combo boxes, text boxes, table rows and scroll bars as
 * plain values that are copied and edited as properties. Larger styles contain smaller ones by
 * value: a combo box style holds a combo button style, which holds a button style. Each type
 * carries a static type name and a default, which ISlateStyle uses to find a style and to fall
 * back when there is none. Several types can also unlink their colours, which turns colour table
 * references into fixed colours.
 */
#pragma once

#include "Fonts/SlateFontInfo.h"
#include "Layout/Margin.h"
#include "Styling/SlateBrush.h"
#include "Styling/SlateColor.h"
#include "Styling/SlateWidgetStyle.h"
#include "SlateTypes.generated.h"

/** Declares the members by which style sets identify the type of a style. */
#define SLATE_WIDGET_STYLE(StyleType) \
	static const FName TypeName; \
	virtual const FName GetTypeName() const override { return TypeName; } \
	static const StyleType& GetDefault();

/** Declares a member with a setter that can be chained: FButtonStyle().SetNormal(Brush). */
#define SLATE_STYLE_SETTER(StyleType, MemberType, Name) \
	StyleType& Set##Name(const MemberType& In##Name) \
	{ \
		Name = In##Name; \
		return *this; \
	}

USTRUCT(BlueprintType)
struct SLATE_API FTextBlockStyle : public FSlateWidgetStyle
{
	GENERATED_BODY()
	SLATE_WIDGET_STYLE(FTextBlockStyle)

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	FSlateFontInfo Font;
	SLATE_STYLE_SETTER(FTextBlockStyle, FSlateFontInfo, Font)

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	FSlateColor ColorAndOpacity;
	SLATE_STYLE_SETTER(FTextBlockStyle, FSlateColor, ColorAndOpacity)

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	FVector2D ShadowOffset = FVector2D::ZeroVector;
	SLATE_STYLE_SETTER(FTextBlockStyle, FVector2D, ShadowOffset)

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	FLinearColor ShadowColorAndOpacity = FLinearColor::Black;
	/* A plain linear colour cannot refer to the colour table, so unlike the two FSlateColor
	   members it has nothing to unlink. */
	SLATE_STYLE_SETTER(FTextBlockStyle, FLinearColor, ShadowColorAndOpacity)

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	FSlateColor HighlightColor;
	SLATE_STYLE_SETTER(FTextBlockStyle, FSlateColor, HighlightColor)

	void UnlinkColors();
};

USTRUCT(BlueprintType)
struct SLATE_API FButtonStyle : public FSlateWidgetStyle
{
	GENERATED_BODY()
	SLATE_WIDGET_STYLE(FButtonStyle)

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	FSlateBrush Normal;
	/* The setters copy their argument and return a reference to this same object. A chain that
	   starts on a temporary must be copied before the statement ends, or the reference dangles. */
	SLATE_STYLE_SETTER(FButtonStyle, FSlateBrush, Normal)

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	FSlateBrush Hovered;
	SLATE_STYLE_SETTER(FButtonStyle, FSlateBrush, Hovered)

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	FSlateBrush Pressed;
	SLATE_STYLE_SETTER(FButtonStyle, FSlateBrush, Pressed)

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	FSlateBrush Disabled;
	SLATE_STYLE_SETTER(FButtonStyle, FSlateBrush, Disabled)

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	FSlateColor NormalForeground;
	/* The only colour here that can refer to the colour table, since the brushes hold their tints
	   as plain linear colours. */
	SLATE_STYLE_SETTER(FButtonStyle, FSlateColor, NormalForeground)

	void UnlinkColors();
};

USTRUCT(BlueprintType)
struct SLATE_API FComboButtonStyle : public FSlateWidgetStyle
{
	GENERATED_BODY()
	SLATE_WIDGET_STYLE(FComboButtonStyle)

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	FButtonStyle ButtonStyle;

	/* Has no colours of its own, so it passes the call down to the button style. */
	void UnlinkColors() { ButtonStyle.UnlinkColors(); }
};

USTRUCT(BlueprintType)
struct SLATE_API FComboBoxStyle : public FSlateWidgetStyle
{
	GENERATED_BODY()
	SLATE_WIDGET_STYLE(FComboBoxStyle)

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	FComboButtonStyle ComboButtonStyle;

	/* Goes down two levels, through the combo button style to its button style. A colour added at
	   any level must be unlinked at that level. */
	void UnlinkColors() { ComboButtonStyle.UnlinkColors(); }
};

USTRUCT(BlueprintType)
struct SLATE_API FEditableTextBoxStyle : public FSlateWidgetStyle
{
	GENERATED_BODY()
	SLATE_WIDGET_STYLE(FEditableTextBoxStyle)

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	FTextBlockStyle TextStyle;
	/* Replaces the whole text style, font included, so call it before SetFont in a chain; the
	   other way round, the font just set is lost. */
	SLATE_STYLE_SETTER(FEditableTextBoxStyle, FTextBlockStyle, TextStyle)

	/** Sets the font of the text style. */
	FEditableTextBoxStyle& SetFont(const FSlateFontInfo& InFont)
	{
		/* Changes only the font and leaves the colours and shadow of the text style as they were. */
		TextStyle.Font = InFont;
		return *this;
	}
};

USTRUCT(BlueprintType)
struct SLATE_API FTableRowStyle : public FSlateWidgetStyle
{
	GENERATED_BODY()
	SLATE_WIDGET_STYLE(FTableRowStyle)

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	FSlateColor TextColor;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	FSlateColor SelectedTextColor;

	/* Both row colours can refer to the colour table, so both matter here. */
	void UnlinkColors();
};

USTRUCT(BlueprintType)
struct SLATE_API FScrollBarStyle : public FSlateWidgetStyle
{
	GENERATED_BODY()
	SLATE_WIDGET_STYLE(FScrollBarStyle)

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=Appearance)
	float Thickness = 16.f;
};
