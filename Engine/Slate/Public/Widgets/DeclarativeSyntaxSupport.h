#pragma once

#include "CoreMinimal.h"
#include "Layout/Visibility.h"
#include "Misc/Attribute.h"

/** The arguments that every widget has. */
template<class ArgumentsType> struct TSlateBaseNamedArgs
{
	ArgumentsType& Visibility(const TAttribute<EVisibility>& Value)
	{
		_Visibility = Value;
		return static_cast<ArgumentsType&>(*this);
	}
	ArgumentsType& IsEnabled(const TAttribute<bool>& Value)
	{
		_IsEnabled = Value;
		return static_cast<ArgumentsType&>(*this);
	}

	TAttribute<EVisibility> _Visibility;
	TAttribute<bool> _IsEnabled;
};

/** Opens a widget's FArguments. The initialisers and the body of its constructor follow. */
#define SLATE_BEGIN_ARGS(InWidgetType) \
public: \
	struct FArguments : public TSlateBaseNamedArgs<FArguments> \
	{ \
		using WidgetArgsType = FArguments; \
		FArguments()

/** Declares the argument _Name, and the function Name that sets it. */
#define SLATE_ARGUMENT(Type, Name) \
	Type _##Name{}; \
	WidgetArgsType& Name(Type Value) \
	{ \
		_##Name = Value; \
		return *this; \
	}

/** Declares an argument that can also be a function of an object. */
#define SLATE_ATTRIBUTE(Type, Name) \
	TAttribute<Type> _##Name; \
	WidgetArgsType& Name(TAttribute<Type> Value) \
	{ \
		_##Name = MoveTemp(Value); \
		return *this; \
	} \
	template<class UserClass, typename MethodType> WidgetArgsType& Name(UserClass* Object, MethodType Getter) \
	{ \
		return Name(TAttribute<Type>::Create(TAttribute<Type>::FGetter::CreateSP(Object, Getter))); \
	} \
	template<typename FunctorType> WidgetArgsType& Name##_Lambda(FunctorType&& Getter) \
	{ \
		return Name(TAttribute<Type>::CreateLambda(Forward<FunctorType>(Getter))); \
	}

/** Declares a pointer to a style, which must live as long as the widget. */
#define SLATE_STYLE_ARGUMENT(Type, Name) SLATE_ARGUMENT(const Type*, Name)

/** Declares a delegate. Name takes one, or a widget and its function. */
#define SLATE_EVENT(DelegateType, Name) \
	DelegateType _##Name; \
	WidgetArgsType& Name(const DelegateType& Value) \
	{ \
		_##Name = Value; \
		return *this; \
	} \
	template<class UserClass, typename MethodType, typename... VarTypes> WidgetArgsType& Name(UserClass* Object, MethodType Method, const VarTypes&... Vars) \
	{ \
		return Name(DelegateType::CreateSP(Object, Method, Vars...)); \
	} \
	template<class UserClass, typename MethodType, typename... VarTypes> \
	WidgetArgsType& Name##_UObject(UserClass* Object, MethodType Method, const VarTypes&... Vars) \
	{ \
		return Name(DelegateType::CreateUObject(Object, Method, Vars...)); \
	} \
	template<typename FunctorType> WidgetArgsType& Name##_Lambda(FunctorType&& Functor) \
	{ \
		return Name(DelegateType::CreateLambda(Forward<FunctorType>(Functor))); \
	}

/** Declares an argument that is a widget to put into this one. */
#define SLATE_NAMED_SLOT(ArgumentsType, Name) \
	TSharedPtr<SWidget> _##Name; \
	WidgetArgsType& Name(const TSharedRef<SWidget>& Value) \
	{ \
		_##Name = Value; \
		return *this; \
	}

/** Declares the widget that SNew( ... )[ Widget ] puts into this one. */
#define SLATE_DEFAULT_SLOT(ArgumentsType, Name) \
	SLATE_NAMED_SLOT(ArgumentsType, Name) \
	WidgetArgsType& operator[](const TSharedRef<SWidget>& Value) { return Name(Value); }

/** Declares the slots that SNew( ... ) + Slot() adds to this panel. */
#define SLATE_SLOT_ARGUMENT(SlotType, Name) \
	TArray<SlotType::FSlotArguments> _##Name; \
	WidgetArgsType& operator+(const SlotType::FSlotArguments& Value) \
	{ \
		_##Name.Add(Value); \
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

		/** Also stores the widget in a shared pointer. */
		template<class PointerType> TWidgetDeclaration& Expose(PointerType& OutWidget)
		{
			ExposeWidget = [&OutWidget](const TSharedRef<WidgetType>& Widget) { OutWidget = Widget; };
			return *this;
		}

		TSharedRef<WidgetType> operator<<=(const typename WidgetType::FArguments& Arguments) const
		{
			const TSharedRef<WidgetType> Widget = MakeShared<WidgetType>();
			Widget->SetTypeName(TypeName);
			if (Arguments._Visibility.IsSet())
			{
				Widget->SetVisibility(Arguments._Visibility);
			}
			if (Arguments._IsEnabled.IsSet())
			{
				Widget->SetEnabled(Arguments._IsEnabled);
			}
			if (ExposeWidget)
			{
				ExposeWidget(Widget);
			}
			Construct(*Widget, Arguments);
			return Widget;
		}

		const TCHAR* TypeName;
		TFunction<void(WidgetType&, const typename WidgetType::FArguments&)> Construct;
		TFunction<void(const TSharedRef<WidgetType>&)> ExposeWidget;
	};
}

/** Creates a widget and calls its Construct: SNew(SLabel, RequiredArgument).Width(100.f) */
#define SNew(WidgetType, ...) SlatePrivate::TWidgetDeclaration<WidgetType>{ TEXT(#WidgetType) __VA_OPT__(, ) __VA_ARGS__ } <<= typename WidgetType::FArguments()
/** Does the same, and stores the widget in a shared pointer before it is constructed. */
#define SAssignNew(ExposeAs, WidgetType, ...) \
	SlatePrivate::TWidgetDeclaration<WidgetType>{ TEXT(#WidgetType) __VA_OPT__(, ) __VA_ARGS__ }.Expose(ExposeAs) <<= typename WidgetType::FArguments()
