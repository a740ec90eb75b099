#pragma once

#include "CoreMinimal.h"

/** Opens a widget's FArguments. The initialisers and the body of its constructor follow. */
#define SLATE_BEGIN_ARGS(WidgetType) \
public: \
	struct FArguments \
	{ \
		FArguments()

/** Declares the argument _Name, and the function Name that sets it. */
#define SLATE_ARGUMENT(Type, Name) \
	Type _##Name; \
	FArguments& Name(Type Value) \
	{ \
		_##Name = Value; \
		return *this; \
	}

#define SLATE_END_ARGS() \
	} \
	;

namespace SlatePrivate
{
	/** Holds the required arguments of a widget until its named ones are complete. */
	template<class WidgetType> struct TWidgetDeclaration
	{
		template<class... RequiredTypes>
		explicit TWidgetDeclaration(const TCHAR* InTypeName, RequiredTypes... Required)
			: TypeName(InTypeName)
			, Construct([=](WidgetType& Widget, const typename WidgetType::FArguments& Arguments) { Widget.Construct(Arguments, Required...); })
		{}

		TSharedRef<WidgetType> operator<<=(const typename WidgetType::FArguments& Arguments) const
		{
			const TSharedRef<WidgetType> Widget = MakeShared<WidgetType>();
			Widget->SetTypeName(TypeName);
			Construct(*Widget, Arguments);
			return Widget;
		}

		const TCHAR* TypeName;
		TFunction<void(WidgetType&, const typename WidgetType::FArguments&)> Construct;
	};
}

/** Creates a widget and calls its Construct: SNew(SLabel, RequiredArgument).Width(100.f) */
#define SNew(WidgetType, ...) SlatePrivate::TWidgetDeclaration<WidgetType>{ TEXT(#WidgetType) __VA_OPT__(, ) __VA_ARGS__ } <<= typename WidgetType::FArguments()
