/*
 * Turns the text of an expression into a tree of nodes and evaluates it. The text goes through a
 * shared parser to a syntax tree, the transformer replaces that by nodes bound to the variables,
 * data sets and entity getters of one scene, and the root is then evaluated. EVAL leads back to
 * the start through a callback, so text found during evaluation takes the same path with the same
 * names. Getters must be set before interpreting, since names are looked up while the tree is
 * built. Splitting into tokens, parsing and renaming need no scene and are static.
 */
import { DataSet } from "../dataSet";
import { type EntityObject, EXPRESSION_ENTITY_TYPE } from "../expressionEntity";
import {
  ChildrenOfFuncExpressionNode,
  DataSetIndexExpressionNode,
  type EntityGetters,
  GetDeltaTimeFuncExpressionNode,
  GetFuncExpressionNode,
  MatFuncExpressionNode,
  ObjFuncExpressionNode,
  ParentOfFuncExpressionNode,
  SelfFuncExpressionNode,
  TriggerFuncExpressionNode,
  UIFuncExpressionNode,
  VarFuncExpressionNode,
  XLookupFuncExpressionNode,
} from "./entityFunctions";
import {
  ErrorExpressionNode,
  EXPRESSION_UNDEFINED,
  type ExpressionContext,
  type ExpressionNode,
  LiteralExpressionNode,
} from "./expressionNode";
import {
  CrossFuncExpressionNode,
  DotFuncExpressionNode,
  EvalFuncExpressionNode,
  type FUNC,
  HSBFuncExpressionNode,
  HSLFuncExpressionNode,
  IfFuncExpressionNode,
  type InterpretCallback,
  LenFuncExpressionNode,
  LerpFuncExpressionNode,
  MagnitudeFuncExpressionNode,
  NormalizeFuncExpressionNode,
  RandFuncExpressionNode,
  RGBFuncExpressionNode,
  RoundFuncExpressionNode,
  ToNumberFuncExpressionNode,
} from "./functionNodes";
import {
  ArrayExpressionNode,
  BinaryExpressionNode,
  ConcatExpressionNode,
  IdentifierExpressionNode,
  IndexExpressionNode,
  type NamedValue,
  UnaryExpressionNode,
} from "./operatorNodes";
import {
  type AstCall,
  type AstIdentifier,
  type AstIndex,
  type AstNode,
  AstNodeType,
  flattenRow,
  Parser,
} from "./parser";
import { type Token, Tokenizer, type TokenizerOptions, TokenType } from "./tokenizer";

/**
 * Has the order in which the constructors of function nodes take their first four parameters, so a
 * call can be spread into them and anything extra follows at the end.
 */
type Call = [start: number, end: number, args: readonly ExpressionNode[], context: ExpressionContext];

/** Makes the node of each function, with what it reads besides its arguments. */
const FUNCTIONS: Readonly<Record<FUNC, (call: Call, transformer: ExpressionTransformer) => ExpressionNode>> =
  {
    ROUND: (call) => new RoundFuncExpressionNode(...call),
    RAND: (call) => new RandFuncExpressionNode(...call),
    LEN: (call) => new LenFuncExpressionNode(...call),
    IF: (call) => new IfFuncExpressionNode(...call),
    // The text to evaluate is known only once the argument has a value, so the node needs a way to
    // interpret it later.
    EVAL: (call, { interpretCb }) => new EvalFuncExpressionNode(...call, interpretCb),
    NUMBER: (call) => new ToNumberFuncExpressionNode(...call),
    DOT: (call) => new DotFuncExpressionNode(...call),
    CROSS: (call) => new CrossFuncExpressionNode(...call),
    MAGNITUDE: (call) => new MagnitudeFuncExpressionNode(...call),
    NORMALIZE: (call) => new NormalizeFuncExpressionNode(...call),
    LERP: (call) => new LerpFuncExpressionNode(...call),
    RGB: (call) => new RGBFuncExpressionNode(...call),
    HSL: (call) => new HSLFuncExpressionNode(...call),
    HSB: (call) => new HSBFuncExpressionNode(...call),
    // Gets the whole map and not the getter of one kind, as its first argument can be an entity of
    // different kinds.
    GET: (call, { getters }) => new GetFuncExpressionNode(...call, getters),
    // The getter is looked up when the node is made. It is undefined if the scene has none for
    // this kind, and the node then reports that nothing was found.
    OBJ: (call, { getters }) =>
      new ObjFuncExpressionNode(...call, getters.get(EXPRESSION_ENTITY_TYPE.OBJECT_3D)),
    UI: (call, { getters }) => new UIFuncExpressionNode(...call, getters.get(EXPRESSION_ENTITY_TYPE.UI)),
    MAT: (call, { getters }) =>
      new MatFuncExpressionNode(...call, getters.get(EXPRESSION_ENTITY_TYPE.MATERIAL)),
    VAR: (call, { getters }) =>
      new VarFuncExpressionNode(...call, getters.get(EXPRESSION_ENTITY_TYPE.VARIABLE)),
    DELTA_TIME: (call) => new GetDeltaTimeFuncExpressionNode(...call),
    SELF: (call) => new SelfFuncExpressionNode(...call),
    TRIGGER: (call) => new TriggerFuncExpressionNode(...call),
    PARENT_OF: (call, { getters }) => new ParentOfFuncExpressionNode(...call, getters),
    CHILDREN_OF: (call, { getters }) => new ChildrenOfFuncExpressionNode(...call, getters),
    // Needs no getter, because the data set arrives as an ordinary argument: the name in
    // XLOOKUP(Data, ...) is resolved like other identifiers.
    XLOOKUP: (call) => new XLookupFuncExpressionNode(...call),
  };

function isFunctionName(name: string): name is FUNC {
  // Looks at own keys only, so names such as toString, which objects inherit, don't pass as
  // functions. Case matters: round is not ROUND.
  return Object.hasOwn(FUNCTIONS, name);
}

/** Turns syntax trees into trees that evaluate themselves. Names are resolved against the scene here. */
export class ExpressionTransformer {
  /**
   * As long as this is empty, names of variables and data sets are undefined.
   */
  getters: EntityGetters = new Map();

  constructor(readonly interpretCb: InterpretCallback) {}

  setAllLosGetterCbMap(getters: EntityGetters): void {
    // Keeps the map itself, not a copy. Nodes that were made earlier go on using the getters they
    // were given.
    this.getters = getters;
  }

  /**
   * Builds the node of a syntax node after those of its children, passing the same context and
   * defaults down. Nothing is evaluated yet. It throws when something other than a name is called,
   * which ends the whole interpretation.
   */
  transform(node: AstNode, allowDefaults: boolean, context: ExpressionContext): ExpressionNode {
    const { start, end } = node;
    const transform = (child: AstNode) => this.transform(child, allowDefaults, context);
    switch (node.type) {
      case AstNodeType.NUMBER_LITERAL:
      case AstNodeType.STRING_LITERAL:
      case AstNodeType.BOOLEAN_LITERAL:
      case AstNodeType.COLOR_LITERAL:
        return new LiteralExpressionNode(start, end, node.value, context);
      case AstNodeType.BINARY: {
        // A chain such as 1 + 2 + 3 becomes one node with lists of operators and operands instead
        // of nested nodes, so a long sum doesn't deepen the recursion here.
        const { operators, operands } = flattenRow(node);
        return new BinaryExpressionNode(start, end, operators, operands.map(transform), context);
      }
      case AstNodeType.UNARY:
        return new UnaryExpressionNode(start, end, node.operator, transform(node.operand), context);
      case AstNodeType.TEMPLATE_STRING:
        return new ConcatExpressionNode(start, end, node.parts.map(transform), context);
      case AstNodeType.ARRAY:
        return new ArrayExpressionNode(start, end, node.elements.map(transform), context);
      case AstNodeType.INDEX:
        return this.transformIndexNode(node, allowDefaults, context);
      case AstNodeType.CALL:
        return this.transformFunctionNode(node, allowDefaults, context);
      case AstNodeType.IDENTIFIER:
        return this.transformIdentifierNode(node, allowDefaults, context);
      case AstNodeType.ERROR:
        // The piece of text that didn't fit becomes the error message: "1 + )" reports ")". The
        // rest of the tree is still built and evaluated.
        return new ErrorExpressionNode(start, end, context, node.chunk);
    }
  }

  /** The first object of that kind and name. */
  getLoByName(kind: EXPRESSION_ENTITY_TYPE, name: string): EntityObject | null {
    // Asks the getter on each call, so the current objects are searched. A kind without a getter
    // gives null, like a name that isn't found, and objects without getName never match.
    return (
      this.getters
        .get(kind)?.()
        .find((lo) => lo.getName?.() === name) ?? null
    );
  }

  private transformFunctionNode(
    node: AstCall,
    allowDefaults: boolean,
    context: ExpressionContext,
  ): ExpressionNode {
    const { callee } = node;
    if (callee.type !== AstNodeType.IDENTIFIER) throw new Error(`Unexpected function callee: ${callee.type}`);
    // The arguments of an unknown function are not transformed, so FOO(1 / 0) reports only the
    // unknown name. The error covers the name and not the whole call.
    if (!isFunctionName(callee.name)) return toUndefined(callee, context);
    const args = node.args.map((arg) => this.transform(arg, allowDefaults, context));
    return FUNCTIONS[callee.name]([node.start, node.end, args, context], this);
  }

  private transformIndexNode(
    node: AstIndex,
    allowDefaults: boolean,
    context: ExpressionContext,
  ): ExpressionNode {
    const { start, end, object } = node;
    // Before an index, data sets are tried first, the reverse of a name on its own: with a
    // variable and a data set both called "both", both['A1'] reads the data set.
    const dataSet =
      object.type === AstNodeType.IDENTIFIER
        ? this.getLoByName(EXPRESSION_ENTITY_TYPE.DATASET, object.name)
        : null;
    if (dataSet instanceof DataSet) {
      const index = this.transform(node.index, allowDefaults, context);
      return new DataSetIndexExpressionNode(start, end, dataSet, index, allowDefaults, context);
    }
    // Handles all other lists, including the result of another index: in Data['A9'][1] the inner
    // index reads the data set and the outer one comes here.
    const list = this.transform(object, allowDefaults, context);
    const index = this.transform(node.index, allowDefaults, context);
    return new IndexExpressionNode(start, end, list, index, allowDefaults, context);
  }

  private transformIdentifierNode(
    node: AstIdentifier,
    allowDefaults: boolean,
    context: ExpressionContext,
  ): ExpressionNode {
    // Variables hide data sets of the same name.
    const bound =
      this.getLoByName(EXPRESSION_ENTITY_TYPE.VARIABLE, node.name) ??
      this.getLoByName(EXPRESSION_ENTITY_TYPE.DATASET, node.name);
    // An unknown name becomes a node instead of an exception, so [u, v, 1 / 0] can report the name
    // and the division together.
    if (bound === null) return toUndefined(node, context);
    return new IdentifierExpressionNode(
      node.start,
      node.end,
      bound as NamedValue, // what the getters of these two kinds return
      allowDefaults,
      undefined,
      context,
    );
  }
}

function toUndefined({ start, end, name }: AstIdentifier, context: ExpressionContext): ErrorExpressionNode {
  return new ErrorExpressionNode(start, end, context, EXPRESSION_UNDEFINED, name);
}

/** An editor gets at most one token less than this. */
const TOKEN_LIMIT = 8000;

/** Evaluates the expressions of one scene, whose names it knows. Parsing is the same for all. */
export class ExpressionInterpreter {
  /** Shared, since each call starts them anew. */
  private static readonly tokenizer = new Tokenizer();
  /**
   * Must stay below the tokenizer, since static fields are set in order. Sharing both works
   * because parsing is finished before a tree is evaluated, so a text inside EVAL never resets
   * them halfway through another parse.
   */
  private static readonly parser = new Parser(ExpressionInterpreter.tokenizer);
  /**
   * EVAL comes back to this same interpreter, so the names in its text mean the same as those
   * around it.
   */
  private readonly transformer = new ExpressionTransformer((text, allowDefaults, context) =>
    this.interpret(text, allowDefaults, context),
  );

  /** Sets what later interpretations resolve names to. */
  setAllLosGetterCbMap(getters: EntityGetters): void {
    this.transformer.setAllLosGetterCbMap(getters);
  }

  /** All tokens for an editor; input that is too long is returned as one token. */
  static tokenize(string: string, options?: TokenizerOptions): Token[] {
    try {
      // Errors of the tokenizer are caught along with the limit. In both cases the caller gets the
      // input back unsplit and the error goes to the console.
      return ExpressionInterpreter.readTokens(string, options, TOKEN_LIMIT);
    } catch (error) {
      console.error(error);
      return [{ type: TokenType.IDENTIFIER, value: string, offset: 0 }];
    }
  }

  /** The syntax tree, or null when the input can't be parsed. */
  static parse(string: string): AstNode | null {
    try {
      // Checks the syntax only. "1(2)" gives a tree here, although interpret rejects it later.
      return ExpressionInterpreter.parser.parse(string);
    } catch {
      return null;
    }
  }

  /** Renames a variable or data set in an expression, which then loses its comments. Functions of the same name keep theirs. */
  static renameIdentifier(string: string, oldName: string, newName: string): string {
    let renamed = "";
    let isChanged = false;
    let next: Token | null = null;
    // Goes from the last token to the first, so that the token after a name is already known when
    // the name is reached. White space is requested as tokens because the text is put together
    // again from them. Unlike in tokenize, there is no limit and an error reaches the caller.
    for (const token of ExpressionInterpreter.readTokens(string, { allowWhiteSpace: true }).reverse()) {
      const isRenamed =
        token.type === TokenType.IDENTIFIER &&
        token.value === oldName &&
        next?.type !== TokenType.LEFT_PARENTHESIS;
      isChanged ||= isRenamed;
      renamed = (isRenamed ? newName : token.value) + renamed;
      // White space is passed over, so in "LEN (x) + LEN" the first LEN is seen before a
      // parenthesis and kept, while the last has nothing after it and is renamed.
      if (token.type !== TokenType.WHITESPACE) next = token;
    }
    // If nothing was renamed, the input is returned as it was, with its comments.
    return isChanged ? renamed : string;
  }

  /** The evaluated tree of the input, or an error node when it can't be parsed. */
  interpret(string: string, allowDefaults: boolean, context: ExpressionContext): ExpressionNode {
    let root: ExpressionNode;
    try {
      const syntaxTree = ExpressionInterpreter.parser.parse(string);
      root = this.transformer.transform(syntaxTree, allowDefaults, context);
    } catch (error) {
      console.warn(`${error} in "${string}"`);
      // This node is not evaluated, so its value stays undefined and its range is 0 to 0.
      return new ErrorExpressionNode(0, 0, context);
    }
    // Stands outside the try block, so an exception during evaluation reaches the caller. The
    // visited marks remain, and the caller has to free them before the tree can be evaluated
    // again.
    root.eval();
    return root;
  }

  private static readTokens(
    string: string,
    options?: TokenizerOptions,
    limit = Number.POSITIVE_INFINITY,
  ): Token[] {
    const { tokenizer } = ExpressionInterpreter;
    // Drops what an earlier call may have left unread, as the tokenizer is shared.
    tokenizer.reset(string, options);
    const tokens: Token[] = [];
    // The limit is checked before the end of the input is noticed, so exactly 8000 tokens already
    // fail and 7999 pass.
    while (tokens.length < limit) {
      const token = tokenizer.getNextToken();
      if (token === null) return tokens;
      tokens.push(token);
    }
    throw new Error(
      `Tokenization Error: The input is too long. The current system limits the tokenization to ${limit} tokens. Please reduce the size of your input and try again. This limit helps ensure efficient processing and prevents system overloads.`,
    );
  }
}

/** Evaluates what is in no scene, so that its names are undefined. */
export const NO_SCENE = new ExpressionInterpreter();
