/** The words of a text with a blank between each two. */
export type Words<Text extends string> = Text extends `${infer Word} ${infer Rest}` ? Word | Words<Rest> : Text;

/** Lists the words of texts, and the compiler knows each: `words('id name')`. */
export function words<const Texts extends string[]>(...texts: Texts): readonly Words<Texts[number]>[];
export function words(...texts: string[]): readonly string[] {
  return texts.flatMap((text) => text.split(' '));
}
